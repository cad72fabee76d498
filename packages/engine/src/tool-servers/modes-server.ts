/*
 * Gives an agent one tool, `session_modes`, for both reading and changing. The input goes
 * unchanged to `set`, which decides what is allowed, and its `ok` becomes the error mark of the
 * answer.
 */
import type { OwnServer } from './app-server-route'
import { MODES_INSTRUCTIONS, SESSION_MODES } from './texts'
import { toolServer, toolText } from './tool-server'

export const MODES_SERVER: OwnServer = {
  name: 'pelmoria-modes',
  tools: {
    // Compared with undefined, since false is a change too: `{}` is a plain read, while `{
    // workflowMode: false }` counts as 'modes'.
    session_modes: ({ workflowMode, codeMode }) => ({
      line: '대화 모드 바꾸기',
      unasked: 'always',
      changes: workflowMode !== undefined || codeMode !== undefined ? 'modes' : undefined,
    }),
  },
}

interface ModesInput {
  workflowMode?: boolean
  codeMode?: boolean
}

/** The tool server with which an agent reads the modes of its conversation, and changes those that it may. */
export const modesMcpFor = (set: (change: ModesInput) => Promise<{ ok: boolean; text: string }>) =>
  toolServer(MODES_SERVER.name, MODES_INSTRUCTIONS, ({ tool, z }) => {
    const input = {
      workflowMode: z.boolean().optional().describe(SESSION_MODES.workflowMode),
      codeMode: z.boolean().optional().describe(SESSION_MODES.codeMode),
    }
    return [
      tool('session_modes', SESSION_MODES.description, input, async (change) => {
        const { ok, text } = await set(change)
        return toolText(text, !ok)
      }),
    ]
  })
