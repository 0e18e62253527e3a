/** A phone's host in a process of its own, made to be killed: `host-process.ts FOLDER SHOP-PORT`. */
import { Host } from '../../host/host.ts';
import { HostServer } from '../../host/host-server.ts';
import { shopNames } from '../../host/shop-names.ts';

const [folder = '', shopPort] = process.argv.slice(2);
const host = new Host({ folder, names: shopNames(Number(shopPort)), outside: false });
const server: HostServer = new HostServer(
  host,
  (_, response) => response.end(server.pageDocument()),
  async () => '',
);
await server.listen(0);
console.log(server.address());
process.stdin.resume().on('end', () => process.exit()); // whoever started it has gone
