import type { BrowserBounds, ShellBrowser } from '@pelmoria/contract'
import { useEffect, useRef } from 'react'
import { sameRect, visibleRect } from './visible-rect'

/** The shell shows the front tab's page over this element while it is mounted. */
export const PageAnchor = ({ browser, sessionKey }: { browser: ShellBrowser; sessionKey: string }) => {
  const anchor = useRef<HTMLDivElement>(null)
  useEffect(() => {
    let sent: BrowserBounds | null = null
    let frame = 0
    // Measured at every frame, since no event reports that an element has moved.
    const measure = () => {
      const rect = anchor.current && visibleRect(anchor.current)
      if (!sameRect(rect, sent)) browser.setBounds(sessionKey, rect)
      sent = rect
      frame = requestAnimationFrame(measure)
    }
    measure()
    return () => {
      cancelAnimationFrame(frame)
      browser.setBounds(sessionKey, null)
    }
  }, [browser, sessionKey])
  return <div ref={anchor} data-page-anchor className="min-h-0 flex-1" />
}
