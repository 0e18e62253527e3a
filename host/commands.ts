/*
 * Turns the words that a developer types into something that happens to the phone. The first word
 * picks an entry of one table, the others go to its run as strings, and what run returns becomes
 * the answer. Some commands send an event to the application at once; others leave a thing on the
 * phone, such as a code or a file, which is taken when the application asks for it. Unfit words
 * mostly end in a thrown error with a short reason.
 */
import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { JsonObject } from '../app/base/json.ts';
import type { DeviceReport } from '../app/platform/contract.ts';
import type { PageCall, PhoneEvent } from '../app/platform/phone-methods.ts';
import type { ApplicationState } from '../app/platform/platform.ts';
import { receiveFile } from './channels/catalog-exchange.ts';
import type { Host } from './host.ts';
import { PeerApplication } from './peer-application.ts';
import { answerPush } from './push-commands.ts';
import { readValue } from './read-value.ts';
import { answerUpdate } from './update-commands.ts';

/**
 * Words may be missing, so a run gives them defaults or copes with undefined. It returns undefined
 * when it has nothing to say, and may be synchronous or not, since answerCommand awaits it.
 */
interface Command {
  readonly usage: string;
  readonly run: (host: Host, ...words: string[]) => Promise<string | undefined> | string | undefined;
}

/**
 * The list is typed as plain strings so that includes accepts any typed word, while satisfies
 * still holds every entry to a real ApplicationState.
 */
const states: readonly string[] = [
  'resumed',
  'inactive',
  'hidden',
  'paused',
  'detached',
] satisfies ApplicationState[];
/**
 * From the word typed after set to the field of the report that it changes: bold-text switches
 * boldText.
 */
const switches: Readonly<Record<string, keyof DeviceReport>> = {
  dark: 'dark',
  'reduced-motion': 'reducedMotion',
  'accessible-navigation': 'accessibleNavigation',
  'bold-text': 'boldText',
  'high-contrast': 'highContrast',
};

/**
 * Kept as literals, so that find in the bluetooth command gives back a state and not just any
 * string.
 */
const radioStates = ['on', 'denied', 'location', 'disabled', 'unsupported'] as const;

/** What a phone would send by itself, for the developer to send by hand. */
const commands: Readonly<Record<string, Command>> = {
  link: {
    usage: 'link ADDRESS: open a link in the application',
    // A link reaches a page that listens at once. If none does, it is kept as the link with which
    // the application starts, and a later one replaces it.
    run: async ({ channels, phone }, url = '') => {
      if (channels.isHeard('zelvora/links')) await channels.emit('zelvora/links', url);
      else phone.initialLink = url;
      return undefined;
    },
  },
  sms: {
    usage: 'sms CODE: receive a text message with a sign-in code',
    // Unlike a link, a code is not kept for later: without a listener it is gone, and the answer
    // says so.
    run: async ({ channels }, code = '') => {
      if (!channels.isHeard('zelvora/otp')) return 'Nobody waits for a code';
      await channels.emit('zelvora/otp', code);
      return undefined;
    },
  },
  scan: {
    usage: [
      'scan CODE|PICTURE: hold a code before the scanner that is opened next, or the picture in a file',
      'scan cancelled|permission|timeout|invalid|unavailable: the scanner will see nothing',
    ].join('\n'),
    // A word ending in png, jpg or jpeg is read as a file, unless it contains a colon, so a web
    // address that ends in .png stays text. Scans take from the front of this queue, one entry
    // each. A file that cannot be read throws before anything is queued.
    run: async ({ phone }, code = '') => {
      phone.codesInSight.push(/^[^:]+\.(png|jpe?g)$/i.test(code) ? await readFile(resolve(code)) : code);
      return undefined;
    },
  },
  file: {
    usage: 'file PATH: choose this file when the application asks for the next one',
    run: ({ phone }, path = '') => {
      phone.filesAtHand.push(path);
      return undefined;
    },
  },
  receive: {
    usage: 'receive PATH: another device sends this file, such as an offline catalog',
    run: async (host, path = '') => {
      await receiveFile(host, path);
      return undefined;
    },
  },
  position: {
    usage:
      'position LATITUDE LONGITUDE [METRES]|none|denied|off: put the phone at a place, or keep it from telling',
    run: ({ phone }, ...words) => {
      // Words that are missing or no numbers become NaN, so "position none" fails the test for a
      // place and falls through to the named cases. "position 52.5 13.4" gives a place without
      // accuracy, and an accuracy of 0 is left out too.
      const [lat = Number.NaN, lon = Number.NaN, accuracy] = words.map(Number);
      const [word = ''] = words;
      if (Number.isFinite(lat) && Number.isFinite(lon)) {
        phone.position = { lat, lon, ...(accuracy && { accuracy }) };
      } else if (word === 'none') phone.position = null;
      else if (word === 'denied') phone.position = 'permission_denied';
      else if (word === 'off') phone.position = 'location_disabled';
      else throw new Error('That is no place');
      return undefined;
    },
  },
  bluetooth: {
    usage: `bluetooth ${radioStates.join('|')}: what the phone's radio meets`,
    run: ({ phone }, word) => {
      const state = radioStates.find((known) => known === word);
      if (!state) throw new Error('The radio knows no such state');
      phone.bluetooth = state;
      return undefined;
    },
  },
  receiver: {
    usage: 'receiver PACKAGE: install another application that may hear which products are looked at',
    // From now on inspectProductTarget finds this package, and setProductTarget accepts it with
    // the identity found there.
    run: ({ phone }, name = '') => {
      phone.receivers.push(name);
      return undefined;
    },
  },
  google: {
    usage: 'google EMAIL|refuse|broken|fail: answer the next question for a Google account',
    // Choices queue up in the order typed; the bare command adds a refusal.
    run: ({ phone }, choice = 'refuse') => {
      phone.googleChoices.push(choice);
      return undefined;
    },
  },
  badge: {
    usage: 'badge ok|permission|blocked|busy: what the test of the badge on the icon meets',
    // No obstacle is kept as null, so "ok" never reaches the phone as a word.
    run: ({ phone }, obstacle = 'ok') => {
      if (obstacle === 'ok') phone.badgeObstacle = null;
      else if (obstacle === 'permission' || obstacle === 'blocked' || obstacle === 'busy') {
        phone.badgeObstacle = obstacle;
      } else throw new Error('The badge knows no such obstacle');
      return undefined;
    },
  },
  push: {
    usage: [
      'push: list the notifications that the phone shows',
      'push tap [ID]: tap a notification, the newest when none is named',
      'push allow|deny: let the application notify, or not',
      'push off|on: take the push service from the phone, or give it back',
      'push story ID|release VERSION: what the service would send',
      'push catalog [page]: renew the offline catalog, as every day, beside the application or in its open page',
      'push JSON: receive a push event',
    ].join('\n'),
    run: (host, ...words) => answerPush(host, words),
  },
  update: {
    usage: [
      "update: print what the phone's update service is doing",
      'update check|tap: look for a release, or tap its notification',
      'update metered|permission|notifications on|off: what the connection costs, what the application may',
      'update space MEGABYTES, update speed KILOBYTES: free space, and how much comes in a second',
      'update fail CODE: the next download fails',
    ].join('\n'),
    run: ({ updates }, ...words) => answerUpdate(updates, words),
  },
  state: {
    usage: `state ${states.join('|')}: change the application's state`,
    run: async ({ device }, state = '') => {
      // This check is what makes the cast on the next line hold.
      if (!states.includes(state)) throw new Error(`States are ${states.join(', ')}`);
      await device.change({ state: state as ApplicationState });
      return undefined;
    },
  },
  back: {
    usage: "back: press the system's back",
    // Silent when the application handled the back itself; otherwise the answer tells that the
    // system would have left it.
    run: async ({ device }) => ((await device.back()) ? undefined : 'The application would be left'),
  },
  set: {
    usage: `set ${Object.keys(switches).join('|')} on|off, set text-scale 1.3`,
    run: async ({ device }, name = '', value = '') => {
      // An empty value gives 0 and a word gives NaN; neither is above 0, so "set text-scale big"
      // finds no switch of that name either and ends in the error. "set text-scale 1.3" passes
      // [[1, 1.3]] on. For a switch, whatever is not "on" turns it off.
      const scale = Number(value);
      if (name === 'text-scale' && scale > 0) await device.change({ textSizes: [[1, scale]] });
      else if (switches[name]) await device.change({ [switches[name]]: value === 'on' });
      else throw new Error(`There is no setting ${name}`);
      return undefined;
    },
  },
  automation: {
    usage: 'automation on|off: let a program drive the application, which listens on the printed port',
    run: async ({ channels }, value) => {
      if (value === 'off') return channels.invoke('zelvora/automation', 'disable').then();
      // A new key of 32 random bytes, 64 hex digits, for each call. The application gets it first,
      // then it is printed with the port, because a driving program has to show it.
      const token = randomBytes(32).toString('hex');
      const port = await channels.invoke('zelvora/automation', 'enable', { token });
      return `ws://127.0.0.1:${port}/rpc\nAuthorization: Bearer ${token}`;
    },
  },
  pair: {
    usage: 'pair [JSON…]: be another application that waits to be paired with, and then asks these things',
    run: async (_, ...requests) => {
      // All requests are parsed before the peer listens, so broken JSON throws while no port is
      // open yet.
      const asked = requests.map((request) => JSON.parse(request) as JsonObject);
      const peer = new PeerApplication();
      const port = await peer.listen();
      // Not awaited: the port and key below must be printed first, for without them nobody could
      // pair and ready would wait in vain.
      peer.ready
        .then(async () => {
          // One after another, each answer awaited before the next request; the first failure
          // drops the rest.
          for (const request of asked) await peer.ask(request);
        })
        .catch(() => undefined); // whoever came did not know the key
      return `Port ${port}\nKey ${peer.key}`;
    },
  },
  'lose-answer': {
    usage: 'lose-answer [PART]: lose the answer to the next request whose address has this part',
    run: ({ network }, part) => {
      network.loseNextAnswer(part);
      return undefined;
    },
  },
  network: {
    usage: 'network on|off: give or take the reception',
    run: ({ network }, value) => {
      // Only "off" takes the reception away; any other word, or none, gives it back.
      network.online = value !== 'off';
      return undefined;
    },
  },
  event: {
    usage: 'event CHANNEL JSON: send any event',
    // The cast is needed because typed words cannot be checked against the known channels and
    // events. Without JSON the event is null.
    run: ({ channels }, channel = '', event = 'null') =>
      channels.emit(...([channel, readValue(event)] as PhoneEvent)).then(),
  },
  call: {
    usage: 'call CHANNEL METHOD [JSON]: ask the application and print its answer',
    // The answer is printed as JSON. If the call fails, the error goes on to whoever called
    // answerCommand.
    run: async ({ channels }, channel = '', method = '', argument = 'null') =>
      JSON.stringify(await channels.invoke(...([channel, method, readValue(argument)] as PageCall))),
  },
};

/**
 * Runs one typed line. An empty line counts as "help", which is no entry of the table, so it gets
 * the list of usages like any unknown word.
 */
export async function answerCommand(
  host: Host,
  [name = 'help', ...words]: readonly string[],
): Promise<string> {
  // Asking for own properties keeps inherited names such as toString from passing as commands.
  const command = Object.hasOwn(commands, name) ? commands[name] : undefined;
  return command ? ((await command.run(host, ...words)) ?? '') : listCommands();
}

/**
 * Built from the table itself, in its order, so a new entry shows up here through its usage text
 * alone.
 */
export function listCommands(): string {
  return Object.values(commands)
    .map(({ usage }) => usage)
    .join('\n');
}
