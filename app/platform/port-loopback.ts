/*
 * Brings requests from other applications to the handler that the page gave to `listen`. The page
 * picks each server's number, and the host names it again with every request, which leads to the
 * right handler. The handler answers through the request object, by refusing it or by upgrading it
 * to a socket from the shared `PortSockets`.
 */
import type { GuestRequest, HostCalls, PageCalls, ServerId } from './contract.ts';
import type { LoopbackRequest, LoopbackServer, LoopbackServers } from './platform.ts';
import { ignoreLostHost } from './port-channels.ts';
import type { PortSockets } from './port-sockets.ts';

/** The servers that the page has open for other applications on this phone, each known by its number. */
export class PortLoopbackServers implements LoopbackServers {
  private readonly _host: HostCalls['loopback'];
  private readonly _sockets: PortSockets;
  private readonly _open = new Map<ServerId, (request: LoopbackRequest) => void>();
  private _servers = 0;

  constructor(host: HostCalls['loopback'], sockets: PortSockets) {
    this._host = host;
    this._sockets = sockets;
  }

  async listen(
    onRequest: (request: LoopbackRequest) => void,
    { backlog, idleTimeoutMs }: { backlog?: number; idleTimeoutMs?: number } = {},
  ): Promise<LoopbackServer> {
    const server = ++this._servers;
    // Entered before the host is asked, so a request that arrives ahead of the port number already
    // finds its handler.
    this._open.set(server, onRequest);
    const port = await this._host.listen({
      server,
      backlog: backlog ?? null,
      idleTimeoutMs: idleTimeoutMs ?? null,
    });
    return {
      port,
      close: async () => {
        // Taken out first: a request that still comes in while the host is closing the server is
        // refused.
        this._open.delete(server);
        await this._host.close(server);
      },
    };
  }

  readonly calls: PageCalls['loopback'] = {
    request: async (guest) => {
      const request = this._requestOf(guest);
      const judge = this._open.get(guest.server);
      if (judge) judge(request);
      else request.refuse();
    },
  };

  private _requestOf({ guest, remoteAddress, method, target, headerList }: GuestRequest): LoopbackRequest {
    return {
      remoteAddress,
      method,
      target,
      headerList,
      refuse: () => ignoreLostHost(this._host.refuse(guest)),
      upgrade: async ({ mostBytes, pingIntervalMs }) => {
        // The number is drawn before the call because the host has to file the socket under it. It
        // comes from the same counter as those of `connect`, so the two cannot collide.
        const socket = this._sockets.nextId();
        await this._host.upgrade({ guest, socket, mostBytes, pingIntervalMs: pingIntervalMs ?? null });
        return this._sockets.take(socket);
      },
    };
  }
}
