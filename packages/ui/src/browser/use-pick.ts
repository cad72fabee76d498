import type { ShellBrowser } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useState } from 'react'
import { pickStore, useEscape } from '../picked'

export type PickStage = 'idle' | 'picking' | 'picked'

/** Lets the person pick an element for the conversation's next message. A new `page` resets it. */
export const usePick = (browser: ShellBrowser, sessionKey: string, page: string, onPicked: () => void) => {
  const [state, setState] = useState<{ page: string; stage: PickStage }>({ page, stage: 'idle' })
  if (state.page !== page) setState({ page, stage: 'idle' })
  const picking = state.stage === 'picking'
  const setStage = (stage: PickStage) => setState((now) => ({ ...now, stage }))

  const handlePicked = useEffectEvent(onPicked)

  // The cleanup removes the picker, so that no page goes on swallowing clicks.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `setStage` only uses the setter
  useEffect(() => {
    if (!picking) return
    let current = true
    browser
      .pick(sessionKey)
      .catch(() => null) // nothing was picked
      .then((element) => {
        if (element) {
          pickStore.add(sessionKey, element)
          handlePicked()
        }
        if (current) setStage(element ? 'picked' : 'idle')
      })
    return () => {
      current = false
      browser.cancelPick(sessionKey)
    }
  }, [browser, sessionKey, picking])
  // Until the person clicks in the page, this window receives the keys.
  useEscape(picking, () => setStage('idle'))

  return { stage: state.stage, toggle: () => setStage(picking ? 'idle' : 'picking') }
}
