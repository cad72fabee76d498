import type { EngineClient, EngineEvent, MethodResult, ProviderId } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../../client/use-answer'
import { type Note, useAction } from '../use-action'
import { useSetting } from '../use-setting'
import { HARNESS_COPY } from './texts'

/** What is installed only once the person has agreed. */
type Consent = 'graphify' | 'terminal'

export const harnessChanges = ({ type }: EngineEvent) =>
  type === 'harness.changed' || type === 'project.changed'

const noteOf = ({ ok, message, needKey }: MethodResult<'providers.login'>): Note => ({
  tone: ok ? 'done' : needKey ? 'waiting' : 'failed',
  children: message,
})

/** The agents' tooling as the engine reports it, and the ways to change it. */
export const useHarness = (client: EngineClient) => {
  const { answer, reload } = useAnswer(client, 'harness.status', {}, harnessChanges)
  const { shown: status, change } = useSetting(answer, reload)
  // Asked second: both answers start programs, which would hold up the other sections' answers.
  const providers = useAnswer(client, 'providers.status', status ? {} : null, harnessChanges)
  const { busy, note, setNote, run } = useAction(() => Promise.all([reload(), providers.reload()]))
  const [consent, setConsent] = useState<Consent>()
  const [chatKeyAsked, setChatKeyAsked] = useState(false)

  /** Runs a sign-in or a sign-out, and has the engine probe the programs anew afterwards. */
  const runLogin = async (key: string, action: () => Promise<Note>, fallback: string) => {
    await run(key, action, (message) => message || fallback)
    await client.call('providers.status', { refresh: true }).then(providers.reload, providers.reload)
  }

  return {
    status,
    provider: (id: ProviderId) =>
      providers.problem === undefined ? providers.answer?.providers.find((one) => one.id === id) : undefined,
    busy,
    note,
    consent,
    chatKeyAsked,
    setConsent,

    // These three tell of a failure by being as they were.
    setEnabled: (enabled: boolean) =>
      change({ enabled }, () => client.call('harness.setEnabled', { enabled })),
    setExperience: (experience: boolean) =>
      change({ experience }, () => client.call('harness.setExperience', { enabled: experience })),
    buildGraph: (projectId: string) => client.call('harness.buildGraph', { projectId }).catch(reload),

    // Beside `run`, since it may happen while an install is busy.
    dropLesson: (projectId: string, name: string) =>
      client
        .call('harness.dropLesson', { projectId, name })
        .catch(({ message }: Error) => setNote({ tone: 'failed', children: message }))
        .then(reload),

    install: (what: Consent) => {
      setConsent(undefined)
      run(what, () =>
        (what === 'graphify'
          ? client.call('harness.install', { tool: 'graphify' })
          : client.call('harness.installTerminal', {})
        ).then(noteOf),
      )
    },
    loginCodex: () =>
      runLogin(
        'codex',
        () => client.call('providers.login', { provider: 'codex' }).then(noteOf),
        HARNESS_COPY.codexLoginFailed,
      ),
    geminiChatKey: (on: boolean, key?: string) =>
      runLogin(
        'gemini-chat',
        async () => {
          const answer = await (on
            ? client.call('providers.login', { provider: 'gemini', key })
            : client.call('providers.logout', { provider: 'gemini' }))
          setChatKeyAsked('needKey' in answer && answer.needKey === true)
          return noteOf(answer)
        },
        HARNESS_COPY.geminiKeyFailed,
      ),
    /** Stores the key, or with null clears it. `done` is called when the engine has done so. */
    setApiKey: (key: string | null, done: () => void) =>
      run('gemini-api', async () => {
        const answer = await (key === null
          ? client.call('harness.clearGeminiKey', {})
          : client.call('harness.setGeminiKey', { key }))
        if (answer.ok) done()
        return noteOf(answer)
      }),
  }
}

export type Harness = ReturnType<typeof useHarness>
