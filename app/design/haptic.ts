/** What a touch did, for the haptic or audible cue that answers it. */
export type ZvHaptic = 'select' | 'add' | 'remove' | 'favorite';

/** Plays a cue; `select` when none is named. */
export type PlayFeedback = (cue?: ZvHaptic) => void;
