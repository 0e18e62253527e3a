import type { JsonObject } from '../../app/base/json.ts';

/** What goes wrong with a request. */
export type Fault =
  /** The answer comes late. */
  | { readonly kind: 'delay'; readonly ms: number }
  /** The route is never run; this answer comes instead. */
  | {
      readonly kind: 'refuse';
      readonly status: number;
      readonly body?: JsonObject;
      readonly reason?: string;
      readonly headers?: Record<string, string>;
    }
  /** The route runs and stores what it stores, but its answer is lost. */
  | { readonly kind: 'drop-answer' }
  /** The connection breaks before the route is run. */
  | { readonly kind: 'break' }
  /** Only the first bytes of the body arrive, then the connection breaks. */
  | { readonly kind: 'cut-body'; readonly bytes: number };

interface Planned {
  readonly method: string | undefined;
  readonly path: string;
  readonly fault: Fault;
  left: number;
}

/** Fault injection: a fault is planned for a path, and strikes the next requests that match. */
export class Faults {
  private _planned: Planned[] = [];

  /** `path` is a whole path, or with a closing "*" its beginning; `method` may stand before it ("POST /app-api/cart"). */
  plan(target: string, fault: Fault, times = 1): void {
    const [, method, path = ''] = /^(?:([A-Z]+) )?(\/.*)$/.exec(target) ?? [];
    if (!path) throw new Error(`Not a path: ${target}`);
    this._planned.push({ method, path: inOneForm(path), fault, left: times });
  }

  clear(): void {
    this._planned = [];
  }

  /** Every fault that strikes this request, each one time less from now on. */
  strike(method: string, path: string): Fault[] {
    const struck: Fault[] = [];
    const asked = inOneForm(path);
    for (const planned of this._planned) {
      if (planned.method && planned.method !== method) continue;
      const fits = planned.path.endsWith('*')
        ? asked.startsWith(planned.path.slice(0, -1))
        : asked.replace(/\/$/, '') === planned.path.replace(/\/$/, '');
      if (!fits || planned.left <= 0) continue;
      planned.left--;
      struck.push(planned.fault);
    }
    this._planned = this._planned.filter((planned) => planned.left > 0);
    return struck;
  }
}

/** The application's API has two prefixes; which of them is asked depends on what the shop has said of itself. */
function inOneForm(path: string): string {
  return path.replace(/^\/api\//, '/app-api/');
}
