import type { EngineClient } from '@pelmoria/contract'
import { useAnswer } from '../../client/use-answer'
import { useAction } from '../use-action'

export type Account = ReturnType<typeof useAccount>

/** The cloud account, this PC's entry in it and its remote access. All are reloaded after each action. */
export const useAccount = (client: EngineClient) => {
  const auth = useAnswer(client, 'auth.status', {}, ({ type }) => type === 'auth.changed')
  const remote = useAnswer(client, 'remote.status', {}, ({ type }) => type === 'remote.changed')
  // The PC is registered only after the sign-in. The engine reports that as a change of the remote status.
  const me = useAnswer(
    client,
    'pcs.me',
    {},
    ({ type }) => type === 'auth.changed' || type === 'remote.changed',
  )
  const { busy, note, run } = useAction(() => [auth, remote, me].map(({ reload }) => reload()))
  return {
    auth: auth.answer,
    remote: remote.answer,
    me: me.answer,
    /** The name of the running action. */
    busy,
    failure: note,
    // Drops the action's result, which `useAction` would show as a note.
    run: (name: string, action: () => Promise<unknown>) => run(name, async () => void (await action())),
  }
}
