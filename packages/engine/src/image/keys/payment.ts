import type { ModelAdapter } from '../flow/model-adapter'

/** What credits cost on top of the provider's price. */
export const MARGIN_PERCENT = 5

/** Whether the model needs a key, as all do except those on this PC. */
export const needsKey = ({ provider }: Pick<ModelAdapter, 'provider'>): boolean => provider !== 'local'

/** Clips and sounds can only be paid with the person's own key. */
export const byokOnly = ({ output }: Pick<ModelAdapter, 'output'>): boolean =>
  output === 'video' || output === 'audio'

/** The estimate plus the margin, rounded up to a millionth of a dollar. */
export const withMarginUsd = (usd: number): number =>
  Math.floor((Math.round(usd * 1e6) * (100 + MARGIN_PERCENT) + 99) / 100) / 1e6
