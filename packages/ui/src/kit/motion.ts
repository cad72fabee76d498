import { useMediaQuery } from './use-media-query'

const MOTION_OK = '(prefers-reduced-motion: no-preference)'

/** Whether animations may run: false if the system asks for reduced motion, or if the page cannot tell. */
export const motionOk = () => typeof matchMedia === 'function' && matchMedia(MOTION_OK).matches

/** `motionOk` as a hook that follows changes of the system setting. */
export const useMotionOk = (): boolean => useMediaQuery(MOTION_OK)

/** The stylesheet's timing "morph". */
export const MORPH_MS = 320

/** The stylesheet's duration "base" and curve "standard", for animations that need measured values. */
export const BASE_MOTION = { duration: 200, easing: 'cubic-bezier(0.4, 0, 0.2, 1)' }
