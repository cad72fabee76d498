import { type Fields, fields } from '@pelmoria/contract'
import { Channel } from '../channel'
import { loginEnvironment } from './child-options'
import { resolveClaudePath } from './claude-path'
import { controlRequest, endConversation, startQuery, type UserMessage } from './kit'
import { ClaudeProgram } from './program'
import { restrictFolder } from './restrict-folder'

/** Starts a short-lived agent without a message, only to log in to a tool server. */
export const startMcpAuthChild = (
  { cwd, accountDir }: { cwd: string; accountDir: string },
  deps: { emptyFolder: string; claudePath?: string; claudeVersion?: string | null },
) => {
  const program = new ClaudeProgram()
  const input = new Channel<UserMessage>()
  const options = {
    cwd,
    env: loginEnvironment(accountDir),
    pathToClaudeCodeExecutable: deps.claudePath ?? resolveClaudePath(),
    persistSession: false,
    spawnClaudeCodeProcess: program.start,
  }
  const conversation = startQuery({
    prompt: input,
    options: restrictFolder(options, deps.claudeVersion, deps.emptyFolder),
  })
  return {
    async status(): Promise<{ name: string; status: string }[]> {
      return (await (await conversation).mcpServerStatus()).map(({ name, status }) => ({ name, status }))
    },
    /** Starts the login. The program's answer may contain the address of a web page for the person. */
    async authenticate(server: string): Promise<Fields> {
      return fields(
        await controlRequest(await conversation, { subtype: 'mcp_authenticate', serverName: server }),
      )
    },
    /** Resolves when the program has ended. Callers need not wait for it. */
    async close(): Promise<void> {
      input.end()
      await endConversation(conversation)
      await program.gone
    },
  }
}
