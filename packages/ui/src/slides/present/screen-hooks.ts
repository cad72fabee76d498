import { useState } from 'react'
import { useMediaQuery } from '../../kit/use-media-query'
import { useTimeout } from '../../kit/use-timer'
import { useSize } from '../editor/use-size'

/** The scale at which a page of this size fills the box that gets `ref`; 0 until that is measured. */
export const useFit = (width: number, height: number) => {
  const box = useSize()
  return { ref: box.ref, scale: Math.min(box.width / width, box.height / height) }
}

export const usePortrait = (): boolean => useMediaQuery('(orientation: portrait)')

/** A flag that turns false `ms` after it became true. */
export const useFadingFlag = (first: boolean, ms: number) => {
  const [on, setOn] = useState(first)
  useTimeout(() => setOn(false), ms, on)
  return [on, setOn] as const
}

/** The show goes on where the browser refuses full screen. */
const ignore = () => {}

export const leaveFullScreen = (): void => {
  if (document.fullscreenElement) document.exitFullscreen().catch(ignore)
}

export const toggleFullScreen = (element: Element | null): void => {
  if (document.fullscreenElement) leaveFullScreen()
  else element?.requestFullscreen?.().catch(ignore)
}
