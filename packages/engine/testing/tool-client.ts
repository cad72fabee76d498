import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { onTestFinished } from 'vitest'
import type { ToolServer } from '../src/tool-servers'

/** Connects to a tool server as an agent does. Disconnects when the test ends. */
export const connectTo = async ({ instance }: ToolServer): Promise<Client> => {
  const [here, there] = InMemoryTransport.createLinkedPair()
  const client = new Client({ name: 'test', version: '1' })
  await Promise.all([instance.connect(there), client.connect(here)])
  onTestFinished(() => client.close())
  return client
}
