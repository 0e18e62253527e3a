import { FormatError } from '../../base/errors.ts';
import { isOneOf } from '../../base/is-one-of.ts';
import { isInteger, isJsonObject } from '../../base/json.ts';
import type { HostValue } from '../../platform/platform.ts';
import type { InstallerMarket } from './distribution-policy.ts';

const states = {
  current: 'current',
  available: 'available',
  downloaded: 'downloaded',
  handoff: 'handoff',
  store_missing: 'storeMissing',
  store_update_required: 'storeUpdateRequired',
  unavailable: 'unavailable',
} as const;

export type MarketUpdateState = (typeof states)[keyof typeof states];

const keys = ['schema_version', 'market', 'state', 'target_version_code'];
const required = keys.slice(0, 3);
const highestVersion = 2 ** 31 - 1;

/** What an application market says of a newer version. */
export class MarketUpdateResult {
  readonly state: MarketUpdateState;

  constructor(state: MarketUpdateState) {
    this.state = state;
  }

  static fromNative(answer: HostValue, market: InstallerMarket): MarketUpdateResult {
    const isWhole =
      isJsonObject(answer) &&
      Object.keys(answer).every((key) => keys.includes(key)) &&
      required.every((key) => Object.hasOwn(answer, key));
    if (!isWhole || answer.schema_version !== 1 || answer.market !== market) throw invalid();
    const state = Object.entries(states).find(([wire]) => wire === answer.state)?.[1];
    if (!state) throw invalid();
    if (Object.hasOwn(answer, 'target_version_code')) {
      const { target_version_code: version } = answer;
      const isVersion = isInteger(version) && version >= 1 && version <= highestVersion;
      if (!isVersion || market !== 'bazaar' || !isOneOf(state, 'available', 'handoff')) throw invalid();
    }
    if (market === 'myket' && isOneOf(state, 'current', 'available', 'downloaded'))
      throw new FormatError('unsupported_market_observation');
    return new MarketUpdateResult(state);
  }
}

function invalid(): FormatError {
  return new FormatError('invalid_market_update_response');
}
