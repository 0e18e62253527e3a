/*
 * Listens on a websocket for ids of visitors, keeps each valid one in `shop.handedOver` and
 * confirms it with one event.
 */
import { isJsonObject, parseJson } from '../../app/base/json.ts';
import type { Shop } from '../shop.ts';

/** The application tells that it has opened for a visitor of the website. */
export function websiteHandOff(shop: Shop): void {
  const silent = 'hand_off_silent';
  shop.switches.declare({ [silent]: 'The next application that opened for a visitor gets no answer' });
  shop.sockets.open('/app/connect', '', () => (socket) => {
    socket.on('message', (bytes, binary) => {
      const frame = binary ? undefined : parseJson(String(bytes));
      const { op, id } = isJsonObject(frame) ? frame : {};
      if (op !== 'opened' || typeof id !== 'string' || !/^[0-9a-f]{32}$/.test(id)) {
        socket.close(1008);
        return;
      }
      shop.handedOver.push(id);
      // The id is stored before the switch is taken, so a hand-off that gets no answer is recorded
      // all the same.
      if (!shop.switches.take(silent)) socket.send('{"event":"received"}');
    });
  });
}
