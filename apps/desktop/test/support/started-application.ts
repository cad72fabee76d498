import { type ChildProcess, spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { RECEIVER } from '../../src/main/platform/chromium/in-page/script'
import { DebuggedBrowser } from './debugged-browser'
import { GUIDE_OFF } from './guide-off'

/** The tests are skipped if one of these is missing. For `testWith`. */
export const APPLICATION_NEEDS = ['/bin/sh', '/proc']

/** This environment variable marks every process that descends from a start. */
const MARK = 'PELMORIA_TEST_START'

/** Stand-ins for programs that the PC lacks, so that the application opens without installing anything. */
const TOOLS = ['git', 'claude', 'uv', 'graphify', 'gh', 'codex', 'gemini-api']
const TOOL = `#!/bin/sh\necho '1.0.0 {"loggedIn": true}'\n`

export interface ApplicationOptions {
  /** A script that starts the application. It gets the application's script as its argument. */
  launcher?: string
  /** The Node.js that runs the application, in place of the one that runs the test. */
  node?: string
  /** Flags for that Node.js. */
  nodeFlags?: string[]
  /** The folder of the built application. */
  build?: string
  /** More command-line flags for the application's browser, in shell syntax. */
  browserFlags?: string
  /** Shows the first-run guide, which tests otherwise skip. */
  guide?: boolean
}

/** The built application, started as a separate process. */
export class StartedApplication {
  /** What the application wrote to the console. */
  output = ''
  /** Resolves with the application's exit code. */
  readonly ended: Promise<number | null>
  private readonly program: ChildProcess
  private readonly browser: DebuggedBrowser
  private readonly tools: string
  private readonly mark = randomUUID()
  private readonly guide: boolean

  /** The folder contains all data of the application and its browser. */
  constructor(
    folder: string,
    env: NodeJS.ProcessEnv,
    {
      launcher,
      node = process.execPath,
      nodeFlags = [],
      build = String(process.env.PELMORIA_BUILD),
      browserFlags,
      guide = false,
    }: ApplicationOptions = {},
  ) {
    this.guide = guide
    this.browser = new DebuggedBrowser(folder, undefined, browserFlags)
    this.tools = path.join(folder, `tools-${this.mark}`)
    mkdirSync(this.tools)
    for (const name of TOOLS) {
      writeFileSync(path.join(this.tools, name), TOOL, { mode: 0o700 })
    }
    const script = path.join(build, 'main.mjs')
    this.program = spawn(node, [...(launcher ? [launcher] : []), ...nodeFlags, script], {
      env: {
        ...env,
        PATH: `${env.PATH}:${this.tools}`,
        PELMORIA_USER_DATA: path.join(folder, 'data'),
        PELMORIA_TEST_STEADY: '1', // Makes its behaviour independent of the time of day and the load of the machine.
        PELMORIA_CHECKS: '0', // Otherwise it would check and clean up the repository that contains its folder.
        PELMORIA_BROWSER: this.browser.program,
        [MARK]: this.mark,
      },
      stdio: ['ignore', 'pipe', 'pipe'],
      detached: true, // In a process group of its own, as in a terminal.
    })
    for (const stream of [this.program.stdout, this.program.stderr]) {
      stream?.setEncoding('utf8').on('data', (text: string) => {
        this.output += text
      })
    }
    this.ended = new Promise((resolve) => this.program.once('exit', resolve))
  }

  /** Waits for the page of the application's window. */
  async page(): Promise<Page> {
    while (this.program.exitCode === null) {
      const page = await this.browser.page()
      if (page) {
        const hideGuide = () => page.evaluate(GUIDE_OFF)
        // The window may have been found just before its document loaded.
        if (!this.guide) await hideGuide().catch(() => page.waitForLoadState().then(hideGuide))
        await waitForBridge(page)
        return page
      }
      await pause(20)
    }
    throw new Error(`The application has ended.\n${this.output}`)
  }

  /** See `DebuggedBrowser`. */
  numberFrom(expression: string, page?: string): Promise<number> {
    return this.browser.numberFrom(expression, page)
  }

  /** Waits for the page of the application that this one starts as its replacement. */
  async successorPage(): Promise<Page> {
    await this.ended
    while (this.processes().length > 0) {
      // The address may still be that of the browser that has ended.
      const page = await this.browser.page().catch(() => undefined)
      if (page) return page
      await pause(20)
    }
    throw new Error(`Nothing took the application's place.\n${this.output}`)
  }

  get pid(): string {
    return String(this.program.pid)
  }

  /** Peak memory of the application's own process in bytes, without the browser. */
  peakMemory(): number {
    return Number(/VmHWM:\s*(\d+)/.exec(readProcFile(this.pid, 'status'))?.[1]) * 1024
  }

  /** Makes the application's PC lack one of the `TOOLS`. */
  removeTool(name: string): void {
    rmSync(path.join(this.tools, name))
  }

  end(signal: NodeJS.Signals): Promise<number | null> {
    this.program.kill(signal)
    return this.ended
  }

  /** A terminal sends its signal to the whole process group. */
  pressCtrlC(): void {
    process.kill(-Number(this.program.pid), 'SIGINT')
  }

  /** Command lines of all running processes that descend from this start, its own included. */
  running(): string[] {
    return this.processes().map(commandLine)
  }

  /**
   * Command lines of all processes that mention the folder, including those that did not inherit this start's
   * environment.
   */
  workingIn(folder: string): string[] {
    return readdirSync('/proc')
      .filter((id) => (readProcFile(id, 'environ') + readProcFile(id, 'cmdline')).includes(folder))
      .map(commandLine)
  }

  /** Kills all processes that are left at the end of a test. */
  killAll(): void {
    for (const id of this.processes()) {
      try {
        process.kill(Number(id), 'SIGKILL')
      } catch {
        // The process has ended by itself meanwhile.
      }
    }
  }

  /** Ids of all running processes that descend from this start. */
  processes(): string[] {
    const ids = readdirSync('/proc').filter((id) =>
      readProcFile(id, 'environ').includes(`${MARK}=${this.mark}`),
    )
    return ids.filter(isRunning)
  }
}

/**
 * Waits until the page can reach the application. A first document that loaded before the application had connected
 * cannot, and is about to be replaced.
 */
const waitForBridge = async (page: Page): Promise<void> => {
  const isThere = () => page.evaluate(`'${RECEIVER}' in globalThis`).catch(() => false) // between two documents
  while (!page.isClosed() && !(await isThere())) await pause(20)
}

const readProcFile = (id: string, file: string): string => {
  try {
    return readFileSync(`/proc/${id}/${file}`, 'latin1')
  } catch {
    return '' // The process has ended, or never existed.
  }
}

/** False for a zombie. Many containers have no init process that would remove zombies. */
const isRunning = (id: string): boolean => /^State:\t[^ZX]/m.test(readProcFile(id, 'status'))

const commandLine = (id: string): string => readProcFile(id, 'cmdline').replaceAll('\0', ' ')
