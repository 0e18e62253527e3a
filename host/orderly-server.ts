import { createServer, type RequestListener, type Server, type ServerOptions } from 'node:http';
import type { Duplex } from 'node:stream';

/** The next question may come a moment before the server knows that its last answer has arrived. */
const mostOpen = 2;

/**
 * HTTP server that takes one request at a time on each connection, as browsers send them. A client that goes on sending
 * without reading the answers is cut off, since these would fill the memory.
 */
export function orderlyServer(answer: RequestListener, options: ServerOptions = {}): Server {
  const open = new WeakMap<Duplex, number>();
  return createServer(options, (request, response) => {
    const { socket } = request;
    if (socket.destroyed) return; // what came in the same breath
    const asked = (open.get(socket) ?? 0) + 1;
    if (asked > mostOpen || !socket.writable) {
      socket.destroy();
      return;
    }
    open.set(socket, asked);
    response.once('close', () => open.set(socket, (open.get(socket) ?? 1) - 1));
    answer(request, response);
  });
}
