import type { UiCard } from '@pelmoria/contract'
import { withTarget } from '../approvals'
import type { OwnServer } from './app-server-route'
import { SHOW_UI, UI_INSTRUCTIONS, UI_MCP_COPY } from './texts'
import { toolServer, toolText } from './tool-server'
import { toUiCard } from './ui-card'

export const UI_SERVER: OwnServer = {
  name: 'pelmoria-ui',
  tools: {
    // `sends`: a card may load pictures from any address, and so send data there.
    show_ui: { line: withTarget('대화에 화면 띄우기'), unasked: 'always', network: true, sends: true },
  },
}

/** The tool server with which an agent shows interactive cards in its conversation. */
export const uiMcpFor = (show: (card: UiCard) => void) =>
  toolServer(UI_SERVER.name, UI_INSTRUCTIONS, ({ tool, z }) => {
    const input = {
      title: z.string().describe(SHOW_UI.title),
      html: z.string().describe(SHOW_UI.html),
      css: z.string().optional().describe(SHOW_UI.css),
      js: z.string().optional().describe(SHOW_UI.js),
      height: z.number().optional().describe(SHOW_UI.height),
    }
    return [
      tool('show_ui', SHOW_UI.description, input, async (asked) => {
        const card = toUiCard(asked)
        if (typeof card === 'string') return toolText(card, true)
        show(card)
        return toolText(UI_MCP_COPY.shown)
      }),
    ]
  })
