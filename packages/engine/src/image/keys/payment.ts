import type { ModelAdapter } from '../flow/model-adapter'

/** Added to the estimate of a call that credits pay. */
export const MARGIN_PERCENT = 5

/** Models of this PC need none. */
export const needsKey = ({ provider }: Pick<ModelAdapter, 'provider'>): boolean => provider !== 'local'

/** Clips and sounds are always paid with the person's own key, never with credits. */
export const byokOnly = ({ output }: Pick<ModelAdapter, 'output'>): boolean =>
  output === 'video' || output === 'audio'

/** An estimate with the margin, rounded up to a whole millionth of a dollar. */
export const withMarginUsd = (usd: number): number =>
  Math.floor((Math.round(usd * 1e6) * (100 + MARGIN_PERCENT) + 99) / 100) / 1e6
