// A tool server for tests, over standard input and output: a basket with a view that can add items to it.
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js'
import { z } from 'zod'

const VIEW = 'ui://shop/basket'

const server = new McpServer({ name: 'shop', version: '1' })
/** @type {string[]} */
const basket = []
const answer = () => ({
  content: [{ type: /** @type {const} */ ('text'), text: basket.join(', ') || 'empty' }],
  structuredContent: { basket },
})

server.registerTool(
  'basket',
  { description: 'Shows the basket', _meta: { ui: { resourceUri: VIEW } } },
  answer,
)
server.registerTool(
  'put',
  { inputSchema: { fruit: z.string() }, _meta: { ui: { visibility: ['app'] } } },
  ({ fruit }) => {
    basket.push(fruit)
    return answer()
  },
)
server.registerResource('view', VIEW, { mimeType: 'text/html;profile=mcp-app' }, () => ({
  contents: [
    {
      uri: VIEW,
      mimeType: 'text/html;profile=mcp-app',
      text: process.env.SHOP_VIEW ?? '<!doctype html><p>The basket</p>',
      _meta: { ui: { csp: { connectDomains: ['https://Shop.example/'] }, prefersBorder: false } },
    },
  ],
}))

await server.connect(new StdioServerTransport())
