import { createServer, type Server } from 'node:net';

/** A machine without the newer kind of addresses has no such place, and nobody else can take it. */
const missing: readonly (string | undefined)[] = ['EADDRNOTAVAIL', 'EAFNOSUPPORT'];
const mostTries = 20;

/**
 * Lets a server listen where browsers look for names below "localhost": on one port of both of this machine's own
 * addresses, since whoever held the other one would get what is meant for this server. Port 0 takes any that is free.
 */
export async function listenOnLoopback(server: Server, port: number): Promise<void> {
  for (let tries = 1; ; tries++) {
    await listen(server, port, '127.0.0.1');
    const address = server.address();
    const taken = address !== null && typeof address === 'object' ? address.port : port;
    const second = createServer({ allowHalfOpen: true, noDelay: true }, (socket) =>
      server.emit('connection', socket),
    );
    try {
      await listen(second, taken, '::1');
      server.once('close', () => second.close());
      return;
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (missing.includes(code)) return;
      await new Promise((resolve) => server.close(resolve));
      if (port !== 0 || code !== 'EADDRINUSE' || tries === mostTries) throw error;
    }
  }
}

function listen(server: Server, port: number, host: string): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen({ port, host }, () => {
      server.off('error', reject);
      resolve();
    });
  });
}
