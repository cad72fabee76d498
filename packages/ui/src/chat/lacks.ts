import type { Feature, SessionView } from '@pelmoria/contract'

/** Whether the conversation's AI does not support a feature. False where nobody chose an AI. */
export const lacks = (view: SessionView | null, feature: Feature): boolean =>
  view?.provider?.lacks.includes(feature) ?? false
