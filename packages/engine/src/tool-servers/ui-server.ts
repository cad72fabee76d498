import type { UiCard } from '@pelmoria/contract'
import { SHOW_UI, UI_INSTRUCTIONS, UI_MCP_COPY } from './texts'
import { loadServerKit, type ToolServer, toolText } from './tool-server'
import { toUiCard } from './ui-card'

export const UI_SERVER = 'pelmoria-ui'

/** The tool server with which an agent shows interactive cards in its conversation. */
export const uiMcpFor = async (show: (card: UiCard) => void): Promise<ToolServer> => {
  const { createSdkMcpServer, tool, z } = await loadServerKit()
  const input = {
    title: z.string().describe(SHOW_UI.title),
    html: z.string().describe(SHOW_UI.html),
    css: z.string().optional().describe(SHOW_UI.css),
    js: z.string().optional().describe(SHOW_UI.js),
    height: z.number().optional().describe(SHOW_UI.height),
  }
  return createSdkMcpServer({
    name: UI_SERVER,
    version: '1.0.0',
    instructions: UI_INSTRUCTIONS,
    tools: [
      tool('show_ui', SHOW_UI.description, input, async (asked) => {
        const card = toUiCard(asked)
        if (typeof card === 'string') return toolText(card, true)
        show(card)
        return toolText(UI_MCP_COPY.shown)
      }),
    ],
  })
}
