import { copyFile, mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { claudeProgram } from '../../claude-program'
import type { DemoPart } from '../demo-part'

/**
 * Replaced by stand-ins: the first start would otherwise install these programs, or use the person's own copies with
 * their logins.
 */
const TOOLS = ['uv', 'graphify', 'gh', 'codex', 'gemini-api', 'gemini']

const TOOL = `#!/bin/sh
[ "$1" = --version ] && echo 0.0.0 && exit
echo "데모에서는 쓸 수 없어요" >&2
exit 1
`

/** Windows cannot start scripts as programs. There, a copy of Node.js answers "--version". */
const writeTool = (file: string) =>
  process.platform === 'win32'
    ? copyFile(process.execPath, `${file}.exe`)
    : writeFile(file, TOOL, { mode: 0o700 })

/** The Claude program from the npm packages, and tools that only report their version. */
export const programs: DemoPart = {
  async start({ home }) {
    const tools = path.join(home, 'tools')
    await mkdir(tools)
    await Promise.all(TOOLS.map((name) => writeTool(path.join(tools, name))))
    return { PATH: [tools, path.dirname(claudeProgram()), process.env.PATH].join(path.delimiter) }
  },
}
