import type { CSSProperties } from 'react'

/** Props that animate a new list item. Items with a higher `step` start later; null means no animation. */
export const arrival = (step: number | null): { className?: string; style?: CSSProperties } =>
  step === null ? {} : { className: 'drop-in', style: { '--i': step } as CSSProperties }
