import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

/** The real Claude program, which is part of the agent SDK's package for each system. */
export const claudeProgram = (): string => {
  const { platform, arch } = process
  const packed = createRequire(import.meta.url).resolve(
    `@anthropic-ai/claude-agent-sdk-${platform}-${arch}/package.json`,
  )
  return join(dirname(packed), platform === 'win32' ? 'claude.exe' : 'claude')
}
