import { writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Approval, MethodParams } from '@pelmoria/contract'
import { vi } from 'vitest'
import { type Setup, setUp } from './check-fixture'
import { tempFolderOutsideGit } from './temp-db'
import { loginInput, SITE, tempVault, tokenInput } from './temp-vault'

export const FILL = { ref: '1', secret: 'shop', field: 'password' }
/** A command that can be allowed permanently, except on Windows. */
export const RUN = { argv: ['sh', 'a.sh'], env: ['api.TOKEN'] }

/** A conversation with a real vault. The shop's page is open, and nobody watches the turn. */
export const withVault = (setup: Setup = {}) => {
  const vault = tempVault()
  const { store } = vault
  store.put(loginInput('shop', { totp: 'JBSWY3DPEHPK3PXP' }))
  store.put(tokenInput('api', { TOKEN: 'token-of-the-api' }))
  const page: { origin: string | null } = { origin: SITE }
  const fixture = setUp({
    origin: 'coordinated',
    store,
    browser: {
      browserOrigin: async () => page.origin,
      allowedOn: () => {},
      addressOrigin: () => null,
      browserMeetRefused: () => false,
    },
    ...setup,
    conversation: { cwd: tempFolderOutsideGit(), ...setup.conversation },
  })
  const { check, checked, approvals } = fixture
  const script = path.join(checked.cwd, 'a.sh')
  writeFileSync(script, 'echo "got $TOKEN"')

  /** Waits until the call has returned or asks for an approval. */
  const until = async <Answer>(call: Promise<Answer>) => {
    const before = approvals.pending().length
    let answered = false
    const answer = call.finally(() => {
      answered = true
    })
    await vi.waitUntil(() => answered || approvals.pending().length > before, {
      timeout: 15_000,
      interval: 2,
    })
    return { answer, card: approvals.pending()[before] }
  }
  const ask = (...call: Parameters<typeof check.canUseTool>) => until(check.canUseTool(...call))
  const decide = (card: Approval | undefined, how: Partial<MethodParams<'approval.decide'>> = {}) =>
    fixture.decide({ id: card?.id ?? 'no card', decision: 'approve', ...how })
  /** Makes a call and approves its card. */
  const agree = async (tool: string, input: unknown, remember = false) => {
    const { answer, card } = await ask(tool, input)
    if (!card) throw new Error(`no card: ${JSON.stringify(await answer)}`)
    decide(card, { remember })
    return answer
  }
  const item = (name: string) => store.list().secrets.find((one) => one.name === name)
  // biome-ignore lint/style/noNonNullAssertion: there is none only where a test takes the store away
  const agents = fixture.vault!
  return { ...vault, ...fixture, key: checked.key, page, script, until, ask, decide, agree, item, agents }
}
