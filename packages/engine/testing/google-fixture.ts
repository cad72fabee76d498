import { startGoogle } from '@pelmoria/stand-ins/google'
import { onTestFinished } from 'vitest'
import type { EngineWorld } from '../src/assembly/engine-world'
import { openEngine } from './open-engine'
import { tempFolder } from './temp-db'
import { testSealer } from './test-sealer'

/** The stand-in for Google. It stops when the test ends. */
export const testGoogle = async (options?: Parameters<typeof startGoogle>[0]) => {
  const google = await startGoogle(options)
  onTestFinished(async () => void (await google.close()))
  return google
}

/** An engine to which the stand-in's first account is linked as "개인". */
export const engineWithGoogle = async (deps: Partial<EngineWorld> = {}) => {
  const google = await testGoogle(deps.clock && { now: () => deps.clock?.now() ?? 0 })
  const dataDir = tempFolder()
  const engine = openEngine(dataDir, { ...google.deps, vault: { sealer: testSealer() }, ...deps })
  /** Links an account, and returns its id. */
  const link = async (label: string, email: string) => {
    google.consent.email = email
    return (await engine.call('google.add', { label })).account.id
  }
  return { google, engine, dataDir, link, accountId: await link('개인', google.email) }
}
