/** Pixel art as text, one letter for each pixel. A letter that is not in the palette is transparent. */
export interface Sprite {
  rows: readonly string[]
  palette: Readonly<Record<string, string>>
}

/** `w` pixels of one colour, from column `x` of row `y`. */
interface Run {
  x: number
  y: number
  w: number
  fill: string
}

export const SCALE = 2
export const DECOR_SCALE = 3

export const widthOf = ({ rows }: Sprite): number => Math.max(0, ...rows.map((row) => row.length))

export const runsOf = ({ rows, palette }: Sprite): Run[] =>
  rows.flatMap((row, y) =>
    [...row.matchAll(/([^. ])\1*/g)].flatMap(({ 0: run, 1: letter = '', index: x }) => {
      const fill = palette[letter]
      return fill ? [{ x, y, w: run.length, fill }] : []
    }),
  )

/** The rows of a square sprite, computed from each pixel's position. */
export const squareRows = (side: number, pixel: (x: number, y: number) => string): string[] =>
  Array.from({ length: side }, (_, y) => Array.from({ length: side }, (_, x) => pixel(x, y)).join(''))
