import type { EngineClient, SetupStatus } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { firstState, nextSteps, type SetupState } from './setup-state'
import { SETUP_COPY } from './texts'

const POLL_MS = 3000

/**
 * Installs what is missing, then opens the login, each once automatically. `onStatus` gets every later status, or null
 * when the check fails.
 */
export const useSetup = (
  client: EngineClient,
  first: SetupStatus,
  onStatus: (status: SetupStatus | null) => void,
) => {
  const [state, setState] = useState(() => firstState(first))
  const begun = useRef({ install: false, login: false })
  const change = (fields: Partial<SetupState>) => setState((now) => ({ ...now, ...fields }))
  const { missing, loginDue } = nextSteps(state)

  const check = async () => {
    const status = await client.call('setup.status', {}).catch(() => null)
    if (status) change({ status })
    onStatus(status)
  }

  const install = async () => {
    begun.current.install = true
    for (const { tool, installed, how } of state.status.items) {
      if (installed || how === 'manual') continue
      change({ busy: tool })
      const outcome = await client
        .call('setup.install', { tool })
        .catch((error: Error) => ({ ok: false, message: error.message }))
      const tone = !outcome.ok ? 'failed' : how === 'dialog' ? 'waiting' : 'done'
      setState((now) => ({
        ...now,
        notes: { ...now.notes, [tool]: { text: outcome.message, tone } },
        dialog: now.dialog || (outcome.ok && how === 'dialog'),
      }))
    }
    change({ busy: null, installTried: true })
    await check()
  }

  const login = async () => {
    begun.current.login = true
    change({ loggingIn: true, loginNote: null })
    await client
      .call('accounts.add', {})
      .catch((error: Error) => change({ loginNote: SETUP_COPY.loginFailed(error.message) }))
    change({ loggingIn: false, loginTried: true })
    await check()
  }

  useEffect(() => {
    if (missing && !begun.current.install) install()
    else if (loginDue && !begun.current.login) login()
  })

  const poll = useEffectEvent(check)
  useEffect(() => {
    if (!state.dialog) return
    let asking = false
    const timer = setInterval(async () => {
      if (asking) return // on a slow PC the calls would pile up
      asking = true
      await poll()
      asking = false
    }, POLL_MS)
    return () => clearInterval(timer)
  }, [state.dialog])

  return { state, check, install, login }
}
