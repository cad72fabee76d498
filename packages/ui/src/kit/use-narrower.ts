import { useMediaQuery } from './use-media-query'

/** Whether the window is narrower than so many pixels. */
export const useNarrower = (pixels: number): boolean => useMediaQuery(`(width < ${pixels}px)`)
