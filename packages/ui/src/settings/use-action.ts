import { useState } from 'react'

/** The result of an action, as props of a `Notice`. */
export type Note = { tone: 'done' | 'failed' | 'waiting'; children: string }

/** Runs the slow actions of a section. Returns which one is running and the result of the last one. */
export const useAction = (afterwards?: () => unknown) => {
  const [busy, setBusy] = useState<string>()
  const [note, setNote] = useState<Note>()

  const run = async (
    key: string,
    action: () => Promise<Note | undefined>,
    errorText = (message: string) => message,
  ) => {
    setBusy(key)
    setNote(undefined)
    setNote(
      await action().catch(({ message }: Error): Note => ({ tone: 'failed', children: errorText(message) })),
    )
    setBusy(undefined)
    afterwards?.()
  }
  return { busy, note, setNote, run }
}
