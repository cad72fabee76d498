import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { tempFolder } from './temp-db'
import { testWith } from './test-with'

/** For tests that replace outside tools with shell scripts. */
export const testWithTools = testWith('/bin/sh')

/** A PC without outside tools, except shell scripts that the test writes. */
export class OutsideTools {
  /** Scripts can write to this folder as "$TOOLS". */
  readonly folder = tempFolder()
  readonly home = tempFolder()

  constructor(scripts: Record<string, string> = {}) {
    const env = { PATH: this.folder, TOOLS: this.folder, HOME: this.home, LOCALAPPDATA: '', XDG_BIN_HOME: '' }
    for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
    onTestFinished(() => void vi.unstubAllEnvs())
    for (const [name, script] of Object.entries(scripts)) this.add(name, script)
  }

  add(name: string, script: string): void {
    const file = path.join(this.folder, name)
    writeFileSync(file, `#!/bin/sh\nPATH=/usr/bin:/bin\necho "${name} $*" >> "$TOOLS/calls"\n${script}\n`)
    chmodSync(file, 0o755)
  }

  /** The commands run so far, with their arguments. */
  get calls(): string[] {
    const file = path.join(this.folder, 'calls')
    return existsSync(file) ? readFileSync(file, 'utf8').trimEnd().split('\n') : []
  }
}
