import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

/**
 * Keeps the focus in the editor when an edit removes or disables the focused control. The focus moves to the same clip
 * at its new place, or else to the editor, so that its shortcuts continue to work.
 */
export const useKeptFocus = (editor: RefObject<HTMLElement | null>): void => {
  const last = useRef<HTMLElement>(undefined)
  useEffect(() => {
    const element = editor.current
    if (!element) return
    const handleFocusIn = ({ target }: FocusEvent) => {
      last.current = target as HTMLElement
    }
    // Deferred, since a control that is being removed loses the focus while it is still in the page.
    const handleFocusOut = () =>
      queueMicrotask(() => {
        if (last.current?.isConnected && !element.contains(document.activeElement)) last.current = undefined
      })
    const listening = new AbortController()
    element.addEventListener('focusin', handleFocusIn, { signal: listening.signal })
    element.addEventListener('focusout', handleFocusOut, { signal: listening.signal })
    return () => listening.abort()
  }, [editor])

  useLayoutEffect(() => {
    const lost = last.current
    if (!lost || (lost.isConnected && !lost.matches(':disabled'))) return
    // A disabled control keeps the focus until the next render of the page.
    if (document.activeElement !== document.body && document.activeElement !== lost) return
    const clip = lost.closest<HTMLElement>('[data-clip]')?.dataset.clip
    const moved =
      clip && editor.current?.querySelector<HTMLElement>(`[data-clip="${CSS.escape(clip)}"] > .timeline-face`)
    const heir = moved || editor.current
    heir?.focus({ preventScroll: true })
  })
}
