import type { IncomingMessage, ServerResponse } from 'node:http'
import { endAnswer } from './late-answer'
import type { ToolServer } from './tool-server'

/** Lets a new tool server answer one message, and ends it with the answer. */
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
  if (response.writableEnded || response.destroyed) return // nobody waits any more
  response.once('close', () => void instance.close())
  await instance.connect(transport)
  const request = new Request('http://127.0.0.1', { method, headers: headers as Record<string, string> })
  await endAnswer(response, await transport.handleRequest(request, { parsedBody: message }))
}

/** The names of the tools that a new tool server offers. It is used up by this. */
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
    await client.close().catch(() => {}) // Nobody else knows it.
  }
}
