// While it lives, every write that SQLite makes in this process fails for lack of space.
#pragma once

class FullDisk
{
public:
    FullDisk();
    ~FullDisk();
};
