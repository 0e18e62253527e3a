/** Everything that a shop sets for its own build. The application talks to no other hosts than these. */
export const buildSettings = {
  /** The store: API, websockets and the shop's own pages. */
  storeHost: 'zelvora.example',
  /** The same store under its second own domain. */
  secondStoreHost: 'www.zelvora.example',
  /** Product pictures in their renditions. */
  mediaHost: 'media.zelvora.example',
  /** The shop's web application. */
  webAppHost: 'app.zelvora.example',
  /** Short links to products, as their QR codes carry them. */
  qrHost: 'qr.zelvora.example',
  /** The map service that the shop's directions lead to: its short links, and its search. */
  mapLinkHost: 'go.maps.example',
  mapSearchHost: 'www.maps.example',
  /** Package name of the phone application. */
  applicationId: 'ir.zelvora.app',
  /** Client-kind token: names this client in the "X-Zelvora-Client" header. */
  clientKind: 'flutter-android',
  /** First word of the token: names this client's viewers in viewer counts. */
  clientWord: 'flutter',
  /** How the package is handed out: by the shop itself, or through a market. */
  flavour: 'direct' as 'direct' | 'store' | 'myket' | 'bazaar',
  /** When this build was released, in seconds since 1970. */
  releaseTime: 1_797_684_959,
  /** Ending of the client identifiers that the Google account service gives out. */
  googleClientIdSuffix: '.apps.googleusercontent.com',
  /** The shop's bots on the messengers: the host of a messenger's links, and the bot's path there. */
  messengerBots: {
    telegram: { linkHost: 'telegram.example', botPath: '/zelvora_bot' },
    bale: { linkHost: 'bale.example', botPath: '/zelvora_bot' },
  },
} as const;
