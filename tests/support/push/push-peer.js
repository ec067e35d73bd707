// The outside half of PushPeer.h: node push-peer.js CERTIFICATE KEY
// Writes its ports and then each request as a line of JSON, reads orders as such lines, and ends with its input.
'use strict';
const fs = require('fs');
const http = require('http');
const http2 = require('http2');
const https = require('https');
const readline = require('readline');

const {NGHTTP2_REFUSED_STREAM} = http2.constants;

const print = (json) => process.stdout.write(JSON.stringify(json) + '\n');
const rules = [];
const held = [];
let tokenCount = 0;

function usualAnswer(path) {
    if (path === '/tokens') {
        ++tokenCount;
        return {apns: {accessToken: `apns-${tokenCount}`, expiresIn: 3600, topic: 'org.example.chat'},
                fcm: {accessToken: `fcm-${tokenCount}`, expiresIn: 3600, projectId: 'shared'}};
    }
    return path === '/oauth' ? {access_token: `own-${++tokenCount}`, expires_in: 3600} : {};
}

// Until APNs has answered a request with a valid token, it takes one stream on a connection and refuses the others.
function isRefused({url, stream}) {
    const {session} = stream;
    if (session.hasSeenValidToken || !url.includes('/3/device/'))
        return false;
    if (session.firstPush && !session.firstPush.closed)
        return true;
    session.firstPush = stream;
    return false;
}

const behaviours = {
    silent() {},
    refuse: (request) => request.stream.close(NGHTTP2_REFUSED_STREAM),
    // Once the client has come over another connection.
    late: (request, response) => server.once('session', () => response.end('{}')),
    hold: (request, response) => held.push(response),
    // The connection ends with this request: those that have followed it already are not taken.
    goAway(request, response, {reason}) {
        const {id, session} = request.stream;
        session.lastStreamId = id;
        session.goaway(reason, id);
        behaviours.late(request, response);
    },
    hangUp: (request) => request.stream.session.destroy(),
    trickle(request, response) {
        const timer = setInterval(() => response.write(' '), 10);
        response.on('close', () => clearInterval(timer));
    },
    flood: (request, response) => response.end(' '.repeat(1 << 20)),
};

function answer(session, request, response) {
    const rule = rules.find((rule) => rule.times > 0 && request.url.includes(rule.path)) ?? {};
    --rule.times;
    if (rule.behaviour)
        return behaviours[rule.behaviour](request, response, rule);
    response.writeHead(rule.status ?? 200, rule.headers);
    session.hasSeenValidToken ||= response.statusCode !== 403;
    response.end(JSON.stringify(rule.body ?? usualAnswer(request.url)));
}

const [cert, key] = process.argv.slice(2).map((path) => fs.readFileSync(path));
const server = http2.createSecureServer({cert, key, settings: {maxConcurrentStreams: 100}}, (request, response) => {
    if (isRefused(request))
        return request.stream.close(NGHTTP2_REFUSED_STREAM);
    const {session} = request.stream;
    const chunks = [];
    request.on('data', (chunk) => chunks.push(chunk));
    request.on('end', () => {
        if (request.stream.id > session.lastStreamId)
            return;
        print({headers: request.headers, body: Buffer.concat(chunks).toString(),
               clientPort: request.socket.remotePort, utcMillis: Date.now()});
        answer(session, request, response);
    });
});

const sessions = new Set();
server.on('session', (session) => {
    sessions.add(session);
    session.on('close', () => sessions.delete(session));
});

// As if the machine, or the way to it, were down.
async function vanish() {
    const {port} = server.address();
    server.close();
    await Promise.all([...sessions].map(close));
    comeBack = () => new Promise((resolve) => server.listen(port, '127.0.0.1', resolve));
}
let comeBack;

// Takes no more requests on the connection. Resolves when the client knows.
function close(session) {
    return new Promise((resolve) => {
        session.goaway();
        session.ping(resolve);
        session.close(resolve);
    });
}

const orders = {
    closeConnections: () => Promise.all([...sessions].map(close)),
    answerHeld: () => held.splice(0).forEach((response) => response.end('{}')),
    vanish,
    comeBack: () => comeBack(),
};

async function obey(line) {
    const order = JSON.parse(line);
    if (order.path)
        rules.push(order);
    else
        await orders[order.name]();
    print({hasObeyed: true});
}

// Whatever host a client asks it for, it gets the server above.
const proxy = http.createServer().on('connect', (request, socket) => {
    socket.on('error', () => {});
    socket.write('HTTP/1.1 200 OK\r\n\r\n', () => server.emit('connection', socket));
});

// A service that is seen through a proxy which reads along, and knows no HTTP/2.
const oldServer = https.createServer({cert, key}, (request, response) => {
    const chunks = [];
    request.on('data', (chunk) => chunks.push(chunk));
    request.on('end', () => {
        print({headers: {...request.headers, ':path': request.url}, body: Buffer.concat(chunks).toString(),
               clientPort: request.socket.remotePort, utcMillis: Date.now()});
        response.end('{}');
    });
});

const servers = [server, proxy, oldServer];
Promise.all(servers.map((one) => new Promise((resolve) => one.listen(0, '127.0.0.1', resolve)))).then(() => {
    const [port, proxyPort, oldPort] = servers.map((one) => one.address().port);
    print({port, proxyPort, oldPort});
});

readline.createInterface({input: process.stdin})
    .on('line', obey)
    .on('close', () => process.exit());
