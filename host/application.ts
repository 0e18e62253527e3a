import { join, resolve } from 'node:path';
import { startSampleShop } from '../sample-shop/server.ts';
import { answerCommand } from './commands.ts';
import { lockFolder } from './folder-lock.ts';
import { Host } from './host.ts';
import { HostServer } from './host-server.ts';
import { openOutside } from './open-outside.ts';
import { builtPage, sourcePage } from './page-files.ts';
import { privateFolder } from './private-files.ts';
import { announceHost } from './running-host.ts';
import { sharedFolder } from './shared-folder.ts';
import { browserAddress, shopNames } from './shop-names.ts';

export interface ApplicationOptions {
  /** 0 takes any free port; left out, the usual one is taken when it is free. */
  readonly port?: number;
  readonly folder: string;
  /** Serves the finished build instead of the sources. */
  readonly built?: boolean;
  /** Lets the shop's names lead to the real shop instead of the sample shop. */
  readonly realShop?: boolean;
  /** Hears the text messages that the sample shop sends. */
  readonly showMessage?: (message: string) => void;
}

export interface Application {
  /** Opens a page, the application's own unless another is named; holds the key to it. */
  address(page?: string): string;
  /** Where the sample shop shows its accounts and switches. */
  readonly shopAddress: string | undefined;
  readonly host: Host;
  close(): Promise<void>;
}

/** Tried first, so that an open page finds its host again after a restart. */
const usualPort = 8780;

/** Starts the sample shop, the host and the page. */
export async function startApplication(options: ApplicationOptions): Promise<Application> {
  const folder = privateFolder(resolve(options.folder));

  // Whatever has started ends again when a later step fails.
  await using started = new AsyncDisposableStack();
  started.defer(lockFolder(folder));
  const shop = options.realShop
    ? undefined
    : await startSampleShop({ folder: privateFolder(join(folder, 'shop')) });
  started.defer(() => shop?.close());
  const host = new Host({ folder, names: shop ? shopNames(shop.port) : {} });
  started.defer(() => host.close());
  if (shop) {
    host.phone.googleAccounts = shop.shop.google;
    host.updates.packageOf = (version) => shop.shop.releases.installed(version);
    host.device.addressOutside = (address) => browserAddress(shop.port, address);
  }
  host.device.openOutside = (address) => openOutside(host.device.addressOutside(address));
  host.device.takeShared = sharedFolder(join(folder, 'Shared'));
  shop?.shop.pushInstallations.listen(
    ({ target, payload }) => void host.notifications.receive(target, payload),
  );
  shop?.shop.textMessages.listen(({ phone, text, code, readable }) => {
    options.showMessage?.(`To ${phone}: ${text}`);
    if (readable) void host.channels.emit('zelvora/otp', code);
  });

  const server: HostServer = new HostServer(
    host,
    (request, response) => page.handler(request, response),
    (words) => answerCommand(host, words),
  );
  started.defer(() => server.close());
  const page = options.built ? builtPage(() => server) : await sourcePage(() => server, folder);
  started.defer(() => page.close());
  const port =
    options.port === undefined
      ? await server.listen(usualPort).catch(() => server.listen(0))
      : await server.listen(options.port);
  started.defer(announceHost(folder, { port, secret: server.door.secret }));

  const all = started.move();
  return {
    address: (page) => server.address(page),
    shopAddress: shop && `http://127.0.0.1:${shop.port}/_shop`,
    host,
    close: () => all.disposeAsync(),
  };
}
