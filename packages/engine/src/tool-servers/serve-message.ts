import type { IncomingMessage, ServerResponse } from 'node:http'
import { sendAnswer } from './late-answer'
import type { ToolServer } from './tool-server'

/** Lets a new tool server answer one message. Closes the server afterwards. */
export const serveMessage = async (
  { instance }: ToolServer,
  { method, headers }: IncomingMessage,
  response: ServerResponse,
  message: object,
): Promise<void> => {
  const { WebStandardStreamableHTTPServerTransport } = await import(
    '@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js'
  )
  const transport = new WebStandardStreamableHTTPServerTransport({
    sessionIdGenerator: undefined,
    enableJsonResponse: true,
  })
  if (response.writableEnded || response.destroyed) return // the client has disconnected
  response.once('close', () => void instance.close())
  await instance.connect(transport)
  const request = new Request('http://127.0.0.1', { method, headers: headers as Record<string, string> })
  await sendAnswer(response, await transport.handleRequest(request, { parsedBody: message }))
}

/** The names of a new tool server's tools. Closes the server, so it cannot be used afterwards. */
export const toolNames = async ({ instance }: ToolServer): Promise<Set<string>> => {
  const [{ Client }, { InMemoryTransport }] = await Promise.all([
    import('@modelcontextprotocol/sdk/client/index.js'),
    import('@modelcontextprotocol/sdk/inMemory.js'),
  ])
  const [here, there] = InMemoryTransport.createLinkedPair()
  const client = new Client({ name: 'pelmoria-gateway', version: '1' })
  try {
    await Promise.all([instance.connect(there), client.connect(here)])
    const { tools } = await client.listTools()
    return new Set(tools.map(({ name }) => name))
  } finally {
    await client.close().catch(() => {}) // nothing else uses this client
  }
}
