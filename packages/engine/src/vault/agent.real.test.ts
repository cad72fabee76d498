/*
 * Runs whole turns of the Claude program against a scripted model, to check that a stored secret
 * stays hidden. One test lets a script print the secret in several encodings, then searches the
 * events, the model's requests and the files on disk for it. The other has the agent try to use
 * the value in a command before and after it is stored. Both get their engine, project and
 * conversation from `open`.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Approval, EngineEvent } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { realClaude } from '../../testing/real-claude'
import { tempFolderOutsideGit } from '../../testing/temp-db'
import { tokenInput } from '../../testing/temp-vault'
import { testSealer } from '../../testing/test-sealer'
import { SECRET_RUN } from '../approvals'

const SECRET = 'sk/live+9f3?>>~열쇠 x'
const BYTES = Buffer.from(SECRET)
/**
 * The Base64 form has no padding, so a search for it also finds the padded one.
 */
const FORMS = [
  SECRET,
  BYTES.toString('base64').replaceAll('=', ''),
  BYTES.toString('base64url'),
  BYTES.toString('hex'),
  BYTES.toString('hex').toUpperCase(),
  encodeURIComponent(SECRET),
]

/**
 * The secret has 23 bytes, and byte 17 lies inside its first Korean letter. The pause makes the
 * two halves likely to arrive apart, so masking has to work across pieces of output.
 */
const SCRIPT = `const key = process.env.API_KEY, bytes = Buffer.from(key)
console.log(key, bytes.toString('base64'), bytes.toString('hex'), encodeURIComponent(key))
process.stderr.write(bytes.subarray(0, 17))
setTimeout(() => process.stderr.write(bytes.subarray(17)), 100)
`
const MARKER = '[비밀:shop.API_KEY]'
/**
 * Five replacements: four forms on stdout and the split one on stderr. The "=" that ends the
 * padded Base64 has to vanish with its value.
 */
const MASKED = JSON.stringify({
  exit: 0,
  redacted: 5,
  stdout: `${Array(4).fill(MARKER).join(' ')}\n`,
  stderr: MARKER,
})

/** An engine with the real Claude program. The model makes one call and then repeats its result. */
const open = async (call: { tool: string; input: object }) => {
  // Without a result the model asks for the call; after that it answers with the first result,
  // which is how `heard` shows what the agent was told.
  const { root, model, startChild } = await realClaude(({ results }) => results[0] ?? call)
  const dir = tempFolderOutsideGit()
  const engine = openEngine(root, { startChild, vault: { sealer: testSealer() } })
  const events: EngineEvent[] = []
  engine.onEvent((event) => events.push(event))
  await engine.start()
  await engine.call('approval.setMode', { mode: 'all' })
  const { project } = await engine.call('project.add', { dir })
  const { key } = (await engine.call('session.create', { projectId: project.id })).session

  /** One turn, in which the person approves every card. */
  const turn = async (remember = false) => {
    const cards: Approval[] = []
    // Events of earlier turns stay in the list, so the wait below must look only at those after
    // this point.
    const from = events.length
    const stop = engine.onEvent((event) => {
      if (event.type !== 'approval.requested') return
      cards.push(event.approval)
      engine.call('approval.decide', { id: event.approval.id, decision: 'approve', remember })
    })
    await engine.call('session.send', { key, text: 'go on' })
    await vi.waitUntil(() => events.slice(from).some(({ type }) => type === 'turn.ended'), 50_000)
    stop()
    const { messages } = await engine.call('session.history', { key })
    return { cards, heard: messages.at(-1)?.text }
  }
  const storeSecret = () => engine.call('vault.put', { secret: tokenInput('shop', { API_KEY: SECRET }) })
  return { root, dir, model, engine, events, turn, storeSecret }
}

test('the real agent runs a script with a secret that it never gets to see', {
  timeout: 120_000,
}, async () => {
  const input = { argv: ['node', 'orders.mjs'], env: ['shop.API_KEY'] }
  const { root, dir, model, engine, events, turn, storeSecret } = await open({ tool: SECRET_RUN, input })
  const script = path.join(dir, 'orders.mjs')
  writeFileSync(script, SCRIPT)
  await storeSecret()
  const heard = expect.stringContaining(MASKED)
  const card = { tool: SECRET_RUN, grantOffer: '항상 허용 — 이 스크립트를 이 인자로' }

  expect(await turn(true)).toMatchObject({ cards: [card], heard })
  // The first turn's remembered approval covers this run, so no card appears.
  expect(await turn()).toMatchObject({ cards: [], heard })
  // One added space changes the script's content, and the approval no longer applies.
  writeFileSync(script, `${SCRIPT} `)
  expect(await turn()).toMatchObject({ cards: [card], heard })
  // One grant with one use: the second turn's.
  expect((await engine.call('vault.list', {})).secrets).toMatchObject([{ grants: [{ uses: 1 }] }])

  await engine.stop()
  const files = [root, dir]
    .flatMap((folder) => readdirSync(folder, { recursive: true, withFileTypes: true }))
    .filter((entry) => entry.isFile())
  const places = new Map<string, Buffer | string>([
    ['events', JSON.stringify(events)],
    ['model requests', JSON.stringify(model.requests)],
    ...files.map(
      ({ parentPath, name }) =>
        [path.join(parentPath, name), readFileSync(path.join(parentPath, name))] as const,
    ),
  ])
  const placesWith = (text: string) =>
    [...places].filter(([, content]) => content.includes(text)).map(([name]) => name)
  // Shows that the search reaches these places; without it, the empty result below could come from
  // looking at the wrong data.
  expect(placesWith(MARKER)).toEqual(
    expect.arrayContaining([
      'events',
      'model requests',
      expect.stringMatching(/\.jsonl$/),
      expect.stringMatching(/\.db$/),
    ]),
  )
  // No form of the secret may be in any of the places, the stored vault data included.
  expect(FORMS.flatMap(placesWith)).toEqual([])
})

test('once a value is stored, the real agent cannot send it anywhere, in any mode', async () => {
  // The command holds the hexadecimal form, so the refusal has to recognise more than the plain
  // text.
  const { turn, storeSecret } = await open({ tool: 'Bash', input: { command: `echo sent ${FORMS[3]}` } })
  // Before the value is stored the same command runs, so the later refusal is due to the vault.
  expect((await turn()).heard).toContain('sent')
  await storeSecret()
  expect(await turn()).toEqual({
    cards: [],
    heard: expect.stringContaining('보내지 않았어요 (shop.API_KEY)'),
  })
})
