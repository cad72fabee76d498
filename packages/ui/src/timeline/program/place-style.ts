import type { KeyProp, Timeline } from '@pelmoria/contract'
import type { CSSProperties } from 'react'

/** The monitor's largest width in pixels, and its largest height in hundredths of the window's. */
const PROGRAM_MAX_WIDTH = 720
const PROGRAM_MAX_VH = 45

/** A layer's position, scale and opacity, as fractions of the frame. */
export type Placement = { readonly [Prop in KeyProp]?: number }

export const percent = (share: number): string => `${share * 100}%`

/** The size of the monitor. It is a container, so that text sizes can be fractions of its height. */
export const programBox = ({ width, height }: Timeline): CSSProperties => ({
  width: `min(100%, ${PROGRAM_MAX_WIDTH}px, ${(PROGRAM_MAX_VH * width) / height}vh)`,
  aspectRatio: `${width} / ${height}`,
  containerType: 'size',
})

/** Positions a picture by its centre. Without a scale it is fitted into the frame. */
export const placeStyle = (
  { x = 0.5, y = 0.5, scale, opacity = 1 }: Placement,
  alpha = 1,
): CSSProperties => ({
  position: 'absolute',
  left: percent(x),
  top: percent(y),
  translate: '-50% -50%',
  opacity: opacity * alpha,
  maxWidth: 'none',
  ...(scale === undefined
    ? { width: '100%', height: '100%', objectFit: 'contain' }
    : { width: percent(scale) }),
})
