import type { CSSProperties } from 'react'

/** Animates a new list item, later the higher its `step` among the new ones. Null means no animation. */
export const arrival = (step: number | null): { className?: string; style?: CSSProperties } =>
  step === null ? {} : { className: 'drop-in', style: { '--i': step } as CSSProperties }
