/*
 * Runs the real Claude, Codex and Gemini programs against a model server with scripted answers,
 * and checks that each reaches our `show_ui` tool and hears of the plug-in's skills. The number of
 * tool results so far selects the next scripted call, and the closing text follows when the calls
 * are used up.
 */
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import type { ProviderId } from '@pelmoria/contract'
import type { ModelServer, Piece } from '@pelmoria/stand-ins/model'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openEngine } from '../../../testing/open-engine'
import { realPrograms } from '../../../testing/real-programs'

// Codex and Gemini see our servers under names that change with each agent.
const nameInLastRequest = (model: ModelServer, name: RegExp) =>
  name.exec(JSON.stringify([...model.codexRequests, ...model.geminiRequests].at(-1)))?.[0] ?? ''

const PLUGIN = fileURLToPath(new URL('../../../../../plugins/pelmoria', import.meta.url))

const card = { title: '견적', html: '<p>3만 원</p>' }

// The calls are built anew for each request, because Codex and Gemini names can be read only from
// what the program has sent. Codex first has to search for the tool, so its full name is needed
// only for the second call.
test.each<[ProviderId, (model: ModelServer) => Piece[]]>([
  ['claude', () => [{ tool: 'mcp__pelmoria-ui__show_ui', input: card }]],
  [
    'codex',
    (model) => [
      { tool: 'tool_search', input: { query: 'interactive card' } },
      { tool: `${nameInLastRequest(model, /mcp__pelmoria_ui_\w{6}/)}.show_ui`, input: card },
    ],
  ],
  ['gemini', (model) => [{ tool: nameInLastRequest(model, /mcp_pelmoria-ui-\w{6}_show_ui/), input: card }]],
])(
  'an agent on the real %s program shows a card in its conversation, and knows what the plug-in teaches',
  async (provider, calls) => {
    // For Codex, 0 results select `tool_search`, 1 selects `show_ui` and 2 lead to the closing
    // text. Claude and Gemini get there after 1.
    const { root, model, programs } = await realPrograms(
      ({ results }) => calls(model)[results.length] ?? 'There it is.',
    )
    const dir = path.join(root, 'site')
    mkdirSync(dir)
    // `appToolsNow` asks `geminiTrusts` with this environment, and nobody has trusted the new
    // folder.
    vi.stubEnv('GEMINI_CLI_TRUST_WORKSPACE', 'true')
    onTestFinished(() => void vi.unstubAllEnvs())
    const engine = openEngine(root, { ...programs, harnessDir: PLUGIN })
    // This also starts the gateway, without which Codex and Gemini would have no card tool.
    await engine.start()
    const { project } = await engine.call('project.add', { dir })
    const { key } = (await engine.call('session.create', { projectId: project.id })).session
    await engine.call('session.setProvider', { key, provider })

    await engine.call('session.send', { key, text: 'how much is it' })
    // An idle phase alone could also be seen before the turn begins, so the three messages are
    // awaited with it.
    const { messages } = await vi.waitFor(async () => {
      const history = await engine.call('session.history', { key })
      expect(history).toMatchObject({ phase: 'idle', messages: { length: 3 } })
      return history
    }, 50_000)
    expect(messages).toMatchObject([
      { text: 'how much is it' },
      { role: 'assistant', text: '견적', meta: { kind: 'ui', ui: card } },
      { role: 'assistant', text: 'There it is.' },
    ])
    // Each program's requests are kept in a list of their own, so all three are searched.
    const heard = JSON.stringify([model.requests, model.codexRequests, model.geminiRequests])
    expect(heard).toContain('pelmoria:documents')
  },
)
