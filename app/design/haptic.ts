/** What a touch did, for the cue that answers it. Phones without cues of their own go by the order: later ones feel stronger. */
export const zvHaptics = ['select', 'add', 'remove', 'favorite'] as const;
export type ZvHaptic = (typeof zvHaptics)[number];

/** Plays a cue; `select` when none is named. */
export type PlayFeedback = (cue?: ZvHaptic) => void;
