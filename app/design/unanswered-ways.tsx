import { Button, type ButtonProps } from '../toolkit/controls/button.tsx';

interface WayOn {
  readonly label: string;
  readonly onPress: () => void;
}

interface UnansweredWaysProps {
  /** Something of it is under way. */
  readonly busy: boolean;
  /** Asks the shop what has become of it. */
  readonly onAsk: () => void;
  readonly askIcon?: ButtonProps['icon'];
  /** What else can be done: to send the same again, or to begin anew after a refusal. */
  readonly next?: WayOn | undefined;
  /** The shop has told enough: to ask again would bring the same answer. */
  readonly isTold: boolean;
  readonly main?: ButtonProps['variant'];
  readonly other?: ButtonProps['variant'];
  readonly wide?: boolean;
}

/** The ways out of a write that has no answer. The shop is asked first; once it has told, the way on is the main one. */
export function ZvUnansweredWays({
  busy,
  onAsk,
  askIcon,
  next,
  isTold,
  main = 'filled',
  other = 'text',
  wide = false,
}: UnansweredWaysProps) {
  const look = (isMain: boolean) => ({ variant: isMain ? main : other, wide, busy });
  const ask = (
    <Button key="ask" icon={askIcon} {...look(!next || !isTold)} onClick={onAsk}>
      بررسی نتیجه
    </Button>
  );
  if (!next) return ask;
  // In the place of the other it is a new button, which a hasty finger can't press yet.
  const goOn = (
    <Button key={`${next.label} ${isTold}`} decisive {...look(isTold)} onClick={next.onPress}>
      {next.label}
    </Button>
  );
  return isTold ? [goOn, ask] : [ask, goOn];
}
