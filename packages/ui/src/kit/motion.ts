import { useMediaQuery } from './use-media-query'

const MOTION_OK = '(prefers-reduced-motion: no-preference)'

/** Whether things may move: only when the page can tell that the person has no wish for less motion. */
export const motionOk = () => typeof matchMedia === 'function' && matchMedia(MOTION_OK).matches

/** As `motionOk`, and follows a change of the wish. */
export const useMotionOk = (): boolean => useMediaQuery(MOTION_OK)

/** The stylesheet's timing "morph". */
export const MORPH_MS = 320

/** The stylesheet's timing "base" and curve "standard", for movements that only a script can measure. */
export const BASE_MOTION = { duration: 200, easing: 'cubic-bezier(0.4, 0, 0.2, 1)' }
