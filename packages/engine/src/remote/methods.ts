/*
 * Connects the names of the remote and GitHub calls to the host and the `GithubOAuth` object.
 * Without a host, most calls return a signed-out, off or empty value, while renaming and choosing
 * the main PC throw. Loosely typed input is narrowed first, so that only a real `true` enables
 * remote access or allows a pairing.
 */
import {
  type GithubTeamMethods,
  OFF,
  type RemoteMethods,
  SIGN_IN_FIRST,
  SIGNED_OUT,
} from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { GithubOAuth } from './github-oauth'
import type { RemoteHost } from './remote-host'

/**
 * The `never` type lets it follow `??` without widening a handler's result.
 */
const signInFirst = (): never => {
  throw new Error(SIGN_IN_FIRST)
}

/** Without a host no cloud is configured, and the person counts as signed out. */
export const remoteHandlers = (host: RemoteHost | undefined, pcName: string): Handlers<RemoteMethods> => ({
  'auth.status': () => host?.authStatus() ?? SIGNED_OUT,
  'auth.signIn': () => host?.signIn() ?? SIGNED_OUT,
  'auth.signOut': () => host?.signOut() ?? SIGNED_OUT,
  'pcs.me': () => host?.pc() ?? { name: pcName, pcId: null, relayHostId: null },
  'pcs.rename': ({ name }) => host?.rename(typeof name === 'string' ? name : '') ?? signInFirst(),
  'pcs.setMain': () => host?.setMain() ?? signInFirst(),
  'remote.status': () => host?.status() ?? OFF,
  'remote.setEnabled': ({ enabled }) => host?.setEnabled(enabled === true) ?? OFF,
  'remote.devices': () => ({ devices: host?.status().devices ?? [] }),
  'remote.revoke': ({ id }) => host?.revoke(String(id)) ?? OFF,
  'remote.answerPairing': ({ id, allow }) => ({ ok: host?.answerPairing(id, allow === true) ?? false }),
})

/**
 * `connect` answers as soon as there is a code; how the flow ended is read later from `status`.
 */
export const githubTeamMethods = (github: GithubOAuth): Handlers<GithubTeamMethods> => ({
  'github.team.status': () => github.status(),
  'github.team.connect': () => github.start(),
  'github.team.disconnect': () => {
    github.disconnect()
    return { ok: true }
  },
})
