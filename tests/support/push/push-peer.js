// The outside half of PushPeer.h: node push-peer.js CERTIFICATE KEY
// Writes its ports and then each request as a line of JSON, reads rules as such lines, and ends with its input.
'use strict';
const fs = require('fs');
const http = require('http');
const http2 = require('http2');
const readline = require('readline');

const print = (json) => process.stdout.write(JSON.stringify(json) + '\n');
const rules = [];
let tokenCount = 0;

function usualAnswer(path) {
    if (path === '/tokens') {
        ++tokenCount;
        return {apns: {accessToken: `apns-${tokenCount}`, expiresIn: 3600, topic: 'org.example.chat'},
                fcm: {accessToken: `fcm-${tokenCount}`, expiresIn: 3600, projectId: 'shared'}};
    }
    return path === '/oauth' ? {access_token: `own-${++tokenCount}`, expires_in: 3600} : {};
}

const behaviours = {
    silent() {},
    hangUp: (request) => request.stream.session.destroy(),
    trickle(request, response) {
        const timer = setInterval(() => response.write(' '), 10);
        response.on('close', () => clearInterval(timer));
    },
    flood: (request, response) => response.end(' '.repeat(1 << 20)),
};

function answer(request, response) {
    const rule = rules.find((rule) => rule.times > 0 && request.url.includes(rule.path)) ?? {};
    --rule.times;
    if (rule.behaviour)
        return behaviours[rule.behaviour](request, response);
    response.writeHead(rule.status ?? 200, rule.headers);
    response.end(JSON.stringify(rule.body ?? usualAnswer(request.url)));
}

const [cert, key] = process.argv.slice(2).map((path) => fs.readFileSync(path));
const server = http2.createSecureServer({cert, key}, (request, response) => {
    const chunks = [];
    request.on('data', (chunk) => chunks.push(chunk));
    request.on('end', () => {
        print({headers: request.headers, body: Buffer.concat(chunks).toString(),
               clientPort: request.socket.remotePort, utcMillis: Date.now()});
        answer(request, response);
    });
});

// Whatever host a client asks it for, it gets the server above.
const proxy = http.createServer().on('connect', (request, socket) => {
    socket.on('error', () => {});
    socket.write('HTTP/1.1 200 OK\r\n\r\n', () => server.emit('connection', socket));
});

server.listen(0, '127.0.0.1', () => proxy.listen(0, '127.0.0.1', () => {
    print({port: server.address().port, proxyPort: proxy.address().port});
}));

readline.createInterface({input: process.stdin})
    .on('line', (line) => print({ruleCount: rules.push(JSON.parse(line))}))
    .on('close', () => process.exit());
