import type { Answer } from './answer.ts';
import type { ShopHost, ShopRequest } from './shop-request.ts';

export type Handler = (request: ShopRequest) => Answer | Promise<Answer>;

interface Route {
  readonly method: string;
  readonly hosts: readonly ShopHost[];
  readonly pattern: RegExp;
  readonly handler: Handler;
}

/** Finds the handler of a request. Path parts that begin with ":" are named; a closing "*" takes the rest. */
export class Router {
  private readonly _routes: Route[] = [];

  /** A route of the application's API, under both of its prefixes. */
  api(method: string, path: string, handler: Handler): void {
    this.add(method, `/app-api${path}`, handler);
    this.add(method, `/api${path}`, handler);
  }

  add(method: string, path: string, handler: Handler, hosts: readonly ShopHost[] = ['store']): void {
    const source = path
      .replace(/[.+?^${}()|[\]\\]/g, '\\$&')
      .replace(/:([a-zA-Z]+)/g, '(?<$1>[^/]+)')
      .replace(/\*$/, '(?<rest>.*)');
    this._routes.push({ method, hosts, pattern: new RegExp(`^${source}/?$`), handler });
  }

  /** The handler, or the status that says why there is none. */
  find(request: ShopRequest): Handler | 404 | 405 {
    const method = request.method === 'HEAD' ? 'GET' : request.method;
    let otherMethod = false;
    for (const route of this._routes) {
      if (!route.hosts.includes(request.host)) continue;
      const match = route.pattern.exec(request.path);
      if (!match) continue;
      if (route.method !== method) {
        otherMethod = true;
        continue;
      }
      request.params = { ...match.groups };
      return route.handler;
    }
    return otherMethod ? 405 : 404;
  }
}
