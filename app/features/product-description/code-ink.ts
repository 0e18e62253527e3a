/** What a program is written with: one ink for tokens of like meaning. */
const tokensOf = {
  keyword: [
    ...['doctag', 'keyword', 'meta-keyword', 'template-tag', 'template-variable', 'type'],
    'variable.language_',
  ],
  title: ['title', 'title.class_', 'title.class_.inherited__', 'title.function_'],
  value: [
    ...['attr', 'attribute', 'literal', 'meta', 'number', 'operator', 'variable'],
    ...['selector-attr', 'selector-class', 'selector-id'],
  ],
  string: ['regexp', 'string', 'meta-string'],
  symbol: ['built_in', 'symbol'],
  comment: ['comment', 'code', 'formula'],
  name: ['name', 'quote', 'selector-tag', 'selector-pseudo'],
  plain: ['subst'],
  section: ['section'],
  bullet: ['bullet'],
  emphasis: ['emphasis'],
  strong: ['strong'],
  addition: ['addition'],
  deletion: ['deletion'],
} as const satisfies Record<string, readonly string[]>;

export type CodeInk = keyof typeof tokensOf;

/** By the names that the highlighter gives to its tokens. */
export const inkOfToken: ReadonlyMap<string, CodeInk> = new Map(
  (Object.keys(tokensOf) as CodeInk[]).flatMap((ink) => tokensOf[ink].map((token) => [token, ink] as const)),
);
