import type { CSSProperties } from 'react'

const line = (direction: string) =>
  `linear-gradient(${direction}, var(--color-selected) 1px, transparent 1px)`

/** The grid on which the rooms lie. */
export const floorStyle: CSSProperties = {
  backgroundColor: 'var(--color-muted)',
  backgroundImage: `${line('to right')}, ${line('to bottom')}`,
  backgroundSize: '24px 24px',
  backgroundAttachment: 'local',
}

/** Places a square with the given side around a point. */
export const squareAt = (x: number, y: number, side: number): CSSProperties => ({
  left: x - side / 2,
  top: y - side / 2,
  width: side,
  height: side,
})
