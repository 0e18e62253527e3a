import { FormatError, StateError } from '../../base/errors.ts';
import { parseInteger } from '../../base/json.ts';
import { storedProxy } from '../../data/stored-proxy.ts';
import type { HttpClient, Preferences } from '../../platform/platform.ts';

export function isProxyHost(text: string): boolean {
  return /^[a-zA-Z0-9.-]{1,253}$/.test(text);
}

/** The port that a text names, or nothing. */
export function readProxyPort(text: string): number | undefined {
  const port = parseInteger(text) ?? 0;
  return port >= 1 && port <= 65_535 ? port : undefined;
}

/** The proxy that the shopper has chosen for the application's own connections. */
export class NetworkConfiguration {
  private readonly _preferences: Preferences;
  private readonly _http: Pick<HttpClient, 'setProxy'>;

  constructor({ preferences, http }: { preferences: Preferences; http: Pick<HttpClient, 'setProxy'> }) {
    this._preferences = preferences;
    this._http = http;
  }

  get proxyEnabled(): boolean {
    return this._preferences.getBool('proxy.enabled') ?? false;
  }

  get proxyHost(): string {
    return this._preferences.getString('proxy.host') ?? '';
  }

  get proxyPort(): number {
    return this._preferences.getInt('proxy.port') ?? 8080;
  }

  /** Puts the stored choice in force for every connection from now on. */
  initialize(): Promise<void> {
    return this._http.setProxy(storedProxy(this._preferences));
  }

  /** The next connection already follows the new choice, also when storing it fails. */
  async save(enabled: boolean, host: string, port: number): Promise<void> {
    if (enabled && !(isProxyHost(host) && readProxyPort(String(port)))) {
      throw new FormatError('Invalid HTTP proxy');
    }
    const { _preferences: preferences } = this;
    const stored = Promise.all([
      preferences.setBool('proxy.enabled', enabled),
      preferences.setString('proxy.host', host),
      preferences.setInt('proxy.port', port),
    ]);
    await this.initialize();
    if ((await stored).includes(false)) throw new StateError('The proxy could not be stored');
  }
}
