/** The sample shop in a thread of its own: a phone does not share its processor with the shop. */
import { parentPort, workerData } from 'node:worker_threads';
import { type SampleShopOptions, startSampleShop } from '../../sample-shop/server.ts';

const shop = await startSampleShop(workerData as SampleShopOptions);
parentPort?.postMessage(shop.port);
