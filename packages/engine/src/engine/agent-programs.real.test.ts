/*
 * Runs the whole engine with the real Codex and Gemini programs, while a local model server plays
 * the AI with scripted answers. Each case has a command declined and then approved, stops the
 * engine, and opens a second one on the same data. The last request to the model server shows
 * whether the conversation survived.
 */
import { existsSync, mkdirSync, realpathSync } from 'node:fs'
import path from 'node:path'
import type { ApprovalDecision } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { codexProgram } from '../testing/codex-program'
import { geminiProgram } from '../testing/gemini-program'
import { type ModelServer, startModelServer } from '../testing/model-server'
import { PIXEL } from '../testing/pixel'
import { tempFolder } from '../testing/temp-db'
import { createEngine } from './create-engine'
import type { EngineWorld } from './engine-world'

const codex = (model: ModelServer, folder: string): Partial<EngineWorld> => ({
  codexLaunch: () => ({ command: codexProgram(), args: [], env: model.codexEnv(folder) }),
})

const gemini = (model: ModelServer, folder: string): Partial<EngineWorld> => ({
  geminiApi: model.url,
  geminiLaunch: () => ({
    command: process.execPath,
    args: [geminiProgram()],
    kind: 'gemini',
    env: model.geminiEnv(folder),
  }),
})

/**
 * The file is the evidence: it exists only if the command really ran.
 */
const touch = 'touch made.txt'

test.each([
  {
    provider: 'codex',
    programs: codex,
    shell: 'exec_command',
    input: { cmd: touch },
    asked: `/bin/bash -lc '${touch}'`,
  },
  {
    provider: 'gemini',
    programs: gemini,
    shell: 'run_shell_command',
    input: { command: touch },
    asked: touch,
  },
] as const)(
  'a conversation on the real $provider program asks, works, and goes on after a restart of the application',
  {
    timeout: 40_000,
  },
  async ({ provider, programs, shell, input, asked }) => {
    // Resolves links in the temporary path, so that it equals the real path a program may report.
    const root = realpathSync(tempFolder())
    const dir = path.join(root, 'site')
    mkdirSync(dir)
    // Scripted by what the user says: first a tool call, then the closing words.
    const model = await startModelServer({
      'touch it': [{ tool: shell, input }, 'As you like.'],
      'what did I say': ['Touch it.'],
    })
    const run = async () => {
      // Both runs use the same folders, which is what makes the second one a restart.
      const engine = createEngine({
        dataDir: path.join(root, 'data'),
        pcId: 'pc',
        deps: {
          zunDir: path.join(root, 'assistant'),
          userConfigDir: path.join(root, 'account'),
          // Any attempt to start Claude fails loudly instead of reaching a real program.
          startChild: () => {
            throw new Error('This test has no Claude.')
          },
          ...programs(model, root),
        },
      })
      onTestFinished(() => engine.stop())
      await engine.start()
      return engine
    }
    // Registered before the first `run`. These hooks run in reverse order, so the engines stop
    // before their model server closes.
    onTestFinished(() => model.close())

    const first = await run()
    await first.call('approval.setMode', { mode: 'ask' })
    const { project } = await first.call('project.add', { dir, name: 'site' })
    const { key } = (await first.call('session.create', { projectId: project.id })).session
    await first.call('session.setProvider', { key, provider })

    const history = (engine: typeof first) => engine.call('session.history', { key })
    // Waits for the idle phase and the exact number of assistant messages together, as either
    // alone could match too early.
    const answered = (engine: typeof first, count: number) =>
      vi.waitFor(async () => {
        const { messages, phase } = await history(engine)
        expect([phase, messages.filter(({ role }) => role === 'assistant')]).toEqual([
          'idle',
          expect.objectContaining({ length: count }),
        ])
      }, 15_000)
    // `count` is the total for the whole conversation: 1 after the decline, 2 after the approval,
    // 3 after the restart.
    const ask = async (decision: ApprovalDecision, count: number) => {
      await first.call('session.send', { key, text: 'touch it' })
      const [card] = await vi.waitFor(async () => {
        const { approvals } = await history(first)
        // Matches exactly one open card, so an answered card that lingered would fail here.
        expect(approvals).toMatchObject([{ tool: 'Bash', input: { command: asked } }])
        return approvals
      }, 15_000)
      await first.call('approval.decide', { id: card?.id ?? '', decision })
      await answered(first, count)
      return existsSync(path.join(dir, 'made.txt'))
    }
    // The decline must come first, since the approved command leaves the file behind.
    expect(await ask('decline', 1)).toBe(false)
    expect(await ask('approve', 2)).toBe(true)
    await first.stop()

    const second = await run()
    await second.call('session.send', { key, text: 'what did I say', images: [PIXEL] })
    await answered(second, 3)
    expect((await history(second)).messages.at(-1)?.text).toBe('Touch it.')
    // Each case fills only its own provider's list, so the last entry is the request made after
    // the restart.
    const heard = JSON.stringify([...model.codexRequests, ...model.geminiRequests].at(-1))
    // The new message does not contain these words, so they must come from the earlier history.
    // The capital in "Touch it." keeps the reply from matching.
    expect(heard).toContain('touch it')
    expect(heard).toContain(PIXEL.data)
  },
)
