import type { CSSProperties } from 'react'

/** The staggered drop-in of the step-th new item of a list; no animation without a step. */
export const arrival = (step: number | null): { className?: string; style?: CSSProperties } =>
  step === null ? {} : { className: 'drop-in', style: { '--i': step } as CSSProperties }
