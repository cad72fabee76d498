import type { Feature, SessionView } from '@pelmoria/contract'

/** Whether the conversation's AI cannot do this. Where nobody chose an AI, nothing is missing. */
export const lacks = (view: SessionView | null, feature: Feature): boolean =>
  view?.provider?.lacks.includes(feature) ?? false
