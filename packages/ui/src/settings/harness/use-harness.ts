import type { EngineClient, EngineEvent, MethodResult, ProviderId } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../../client/use-answer'
import { type Note, useAction } from '../use-action'
import { useSetting } from '../use-setting'
import { HARNESS_COPY } from './texts'

/**
 * What is installed only after the person has agreed. "terminal" is the plug-in for the Claude program in a terminal.
 */
type Consent = 'graphify' | 'terminal'

export const mayChangeHarness = ({ type }: EngineEvent) =>
  type === 'harness.changed' || type === 'project.changed'

const noteOf = ({ ok, message, needKey }: MethodResult<'providers.login'>): Note => ({
  tone: ok ? 'done' : needKey ? 'waiting' : 'failed',
  children: message,
})

/** The state of the agents' tools, kept current, with functions that change it. */
export const useHarness = (client: EngineClient) => {
  const { answer, reload } = useAnswer(client, 'harness.status', {}, mayChangeHarness)
  const { shown: status, change } = useSetting(answer, reload)
  // Requested after the first answer: both requests start programs, and together they would delay the other sections.
  const providers = useAnswer(client, 'providers.status', status ? {} : null, mayChangeHarness)
  const { busy, note, setNote, run } = useAction(() => Promise.all([reload(), providers.reload()]))
  const [consent, setConsent] = useState<Consent>()
  const [needsChatKey, setNeedsChatKey] = useState(false)

  /** Runs a sign-in or a sign-out, then makes the engine check the programs again. */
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
    needsChatKey,
    setConsent,

    // These three need no error message: after a failure the value visibly stays as it was.
    setEnabled: (enabled: boolean) =>
      change({ enabled }, () => client.call('harness.setEnabled', { enabled })),
    setExperience: (experience: boolean) =>
      change({ experience }, () => client.call('harness.setExperience', { enabled: experience })),
    buildGraph: (projectId: string) => client.call('harness.buildGraph', { projectId }).catch(reload),

    // Does not use `run`, which would end the busy state of an install that is still running.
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
          setNeedsChatKey('needKey' in answer && answer.needKey === true)
          return noteOf(answer)
        },
        HARNESS_COPY.geminiKeyFailed,
      ),
    /** Stores the key; null deletes it. Calls `done` on success. */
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
