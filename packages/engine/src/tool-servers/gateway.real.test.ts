/*
 * Runs the real gemini program against a live gateway and a scripted model server, to check that
 * one abandoned tool call leaves the tool server usable. The model asks for `say` twice and then
 * answers 'Done.'. The first call stays undecided until the program cancels it, and a file in the
 * temporary folder makes the program's ten-minute timer fire early. The outcome is read from the
 * words that the tool received and from the last request to the model.
 */
import { spawn } from 'node:child_process'
import { realpathSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { startModelServer } from '@pelmoria/stand-ins/model'
import { expect, onTestFinished, test } from 'vitest'
import { turn } from '../../testing/agent-turn'
import { geminiProgram } from '../../testing/gemini-program'
import { tempFolder } from '../../testing/temp-db'
import type { ToolDecision } from '../agents'
import { startAcpChild } from '../agents/gemini/acp-child'
import { writeAskingPolicy } from '../agents/gemini/asking-policy'
import { FreshSessions } from '../agents/gemini/fresh-sessions'
import { acpSpawnEnv } from '../agents/gemini/program'
import { systemClock } from '../core'
import { startGateway } from './gateway'
import { toolServer, toolText } from './tool-server'

const KEY = 'project:a'
const allow: ToolDecision = { behavior: 'allow' }

test('the real gemini program gives up a call that waits too long, and goes on with the same server', async () => {
  const cwd = realpathSync(tempFolder())
  /** Once this file exists, the program's limit of ten minutes for a call counts as reached. */
  const timeoutFile = join(cwd, 'late')
  const said: string[] = []
  const server = () =>
    toolServer('echo', '', ({ tool, z }) => [
      tool('say', 'Repeats', { words: z.string() }, async ({ words }) => {
        said.push(words)
        return toolText(words)
      }),
    ])
  const gateway = await startGateway({
    servers: () => [{ name: 'echo', server }],
    // The person allows the first call right after the agent has given it up.
    decide: (_key, _tool, input, gone) =>
      new Promise((decided) => {
        if (!JSON.stringify(input).includes('too late')) return decided(allow)
        // The listener is in place before the file appears, so the abort cannot be missed. The
        // file goes away before the call is allowed, because the timer of the second call would
        // otherwise find it and fire too.
        gone.addEventListener('abort', () => {
          rmSync(timeoutFile)
          decided(allow)
        })
        writeFileSync(timeoutFile, '')
      }),
    aliveMs: 500,
  })
  onTestFinished(() => gateway.close())
  // The name carries a suffix that belongs to the conversation's access, so the scripted calls
  // have to take it from the gateway.
  const servers = gateway.names(KEY)
  const say = (words: string) => ({ tool: `mcp_${servers[0]?.name}_say`, input: { words } })
  const model = await startModelServer({ speak: [say('too late'), say('in time'), 'Done.'] })
  onTestFinished(() => model.close())

  // Loaded with `-r` before the program itself, so that its calls of the global `setTimeout`
  // arrive here. A delay of exactly 600,000 ms becomes a look at the file every 100 ms, and other
  // delays go to the original function.
  const hurry = join(cwd, 'hurry.cjs')
  writeFileSync(
    hurry,
    `const wait = setTimeout, { existsSync } = require('node:fs')
    globalThis.setTimeout = (f, ms, ...more) => {
      if (ms !== 600_000) return wait(f, ms, ...more)
      const look = setInterval(() => {
        if (!existsSync(${JSON.stringify(timeoutFile)})) return
        clearInterval(look)
        f(...more)
      }, 100)
      return look
    }`,
  )
  const launch = { command: process.execPath, args: ['-r', hurry, geminiProgram()], kind: 'gemini' as const }
  const child = startAcpChild(
    {
      ...{ cwd, runsUnasked: () => false, unaskedTurn: () => false },
      canUseTool: async () => allow,
      gateway: { servers, token: gateway.token(KEY) },
    },
    {
      ...{ launch, stepMs: 60_000, clock: systemClock, start: spawn },
      env: { ...acpSpawnEnv(launch, model.geminiEnv(cwd)), GEMINI_CLI_TRUST_WORKSPACE: 'true' },
      policy: writeAskingPolicy(cwd),
      fresh: new FreshSessions(),
    },
  )
  onTestFinished(() => child.close())
  expect((await turn(child, 'speak')).result).toMatchObject({ ok: true, text: 'Done.' })
  // 'too late' was allowed after its signal had aborted, so the gateway refused it before the tool
  // could run.
  expect(said).toEqual(['in time'])
  expect(JSON.stringify(model.geminiRequests.at(-1))).toContain('Request timed out')
})
