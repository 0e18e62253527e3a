import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { extname, join, resolve, sep } from 'node:path';
import type { ViteDevServer } from 'vite';
import type { HostServer, PageHandler } from './host-server.ts';

const root = resolve(import.meta.dirname, '..');
const built = join(root, 'dist');

const types: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};

/** Gives the page and its files; every HTML page gets what the host knows written into it. */
export interface PageFiles {
  readonly handler: PageHandler;
  close(): Promise<void>;
}

/**
 * The page as `npm run build` left it. All of it is read at once: a build that begins later takes nothing away from
 * an open page.
 */
export function builtPage(server: () => HostServer, folder = built): PageFiles {
  const files = readFiles(folder);
  return {
    handler: ({ url = '/' }, response) => {
      const file = fileOf(url, folder);
      const bytes = file && files.get(file);
      if (!bytes) response.writeHead(404).end();
      else if (file.endsWith('.html')) {
        try {
          sendPage(response, bytes.toString(), server());
        } catch (error) {
          fail(response, error as Error);
        }
      } else {
        response.writeHead(200, {
          'Content-Type': types[extname(file)] ?? 'application/octet-stream',
          'Content-Length': bytes.length,
          // The build names these files after their content.
          'Cache-Control': url.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
        });
        response.end(bytes);
      }
    },
    close: async () => undefined,
  };
}

function readFiles(folder: string): ReadonlyMap<string, Buffer> {
  if (!existsSync(join(folder, 'index.html')))
    throw new Error(`There is no build in ${folder}: npm run build`);
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
  const paths = entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name));
  return new Map(paths.map((path) => [path, readFileSync(path)]));
}

/** The page straight from its sources; changes show at once. */
export async function sourcePage(server: () => HostServer, dataFolder: string): Promise<PageFiles> {
  const { createServer } = await import('vite');
  const vite: ViteDevServer = await createServer({
    root,
    base: server().door.place,
    appType: 'custom',
    logLevel: 'warn',
    clearScreen: false,
    server: {
      middlewareMode: true,
      hmr: { server: server().server },
      // The page holds the key to the host: no other page may read it.
      cors: false,
      fs: { allow: [root], deny: ['.env', '.env.*', '**/.git/**', '**/.data/**', `${dataFolder}/**`] },
      watch: { ignored: ['**/.data/**', `${dataFolder}/**`, '**/dist/**'] },
    },
  });
  return {
    handler: (request, response) => {
      const url = request.url ?? '/';
      const file = fileOf(url, root);
      if (!file?.endsWith('.html') || file.slice(root.length + 1).includes(sep)) {
        request.url = server().door.place + url.slice(1);
        vite.middlewares(request, response, () => response.writeHead(404).end());
        return;
      }
      readFile(file, 'utf8')
        .then((html) => vite.transformIndexHtml(url, html))
        .then((html) => sendPage(response, html, server()))
        .catch((error: Error) => fail(response, error));
    },
    close: () => vite.close(),
  };
}

function sendPage(response: ServerResponse, html: string, server: HostServer): void {
  const start = `<script type="application/json" id="page-start">${server.pageDocument()}</script>`;
  response.writeHead(200, { 'Content-Type': types['.html'], 'Cache-Control': 'no-store' });
  // At the end of the head: the browser already loads the scripts while it reads the data.
  response.end(html.replace(/<\/head>|$/, (end) => start + end));
}

/** What the host has stored may be damaged. */
function fail(response: ServerResponse, { message }: Error): void {
  if (response.headersSent) response.destroy();
  else response.writeHead(500, { 'Content-Type': 'text/plain; charset=utf-8' }).end(message);
}

/** The file that an address stands for, or nothing when it would lie outside the folder. */
function fileOf(url: string, folder: string): string | undefined {
  try {
    const path = decodeURIComponent(url.replace(/[?#].*$/s, ''));
    const file = join(folder, path.endsWith('/') ? `${path}index.html` : path);
    return file.startsWith(folder + sep) && !file.includes('\0') ? file : undefined;
  } catch {
    return undefined; // broken percent signs name no file
  }
}
