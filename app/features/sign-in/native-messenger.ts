import { buildSettings } from '../../base/build-settings.ts';

/** A messenger on which the shop has a bot that signs shoppers in. */
export class NativeMessenger {
  static readonly telegram = new NativeMessenger('telegram', 'تلگرام');
  static readonly bale = new NativeMessenger('bale', 'بله');
  static readonly values: readonly NativeMessenger[] = [NativeMessenger.telegram, NativeMessenger.bale];

  /** As the shop calls it. */
  readonly name: 'telegram' | 'bale';
  /** As the shopper calls it. */
  readonly label: string;
  /** Where the messenger's links to bots lead. */
  readonly linkHost: string;
  readonly botPath: string;

  private constructor(name: NativeMessenger['name'], label: string) {
    const { linkHost, botPath } = buildSettings.messengerBots[name];
    this.name = name;
    this.label = label;
    this.linkHost = linkHost;
    this.botPath = botPath;
  }

  /** Opens the bot; the start parameter is what the messenger tells it. */
  botLink(startParameter?: string): string {
    const link = `https://${this.linkHost}${this.botPath}`;
    return startParameter === undefined ? link : `${link}?start=${startParameter}`;
  }

  toString(): string {
    return `NativeMessenger.${this.name}`;
  }
}
