import { type AddressInfo, createServer } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { devServerMethods } from './methods'

const listen = async (): Promise<number> => {
  const server = createServer()
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  return (server.address() as AddressInfo).port
}

test('only ports where somebody listens are named, in their order', async () => {
  const [first, second] = [await listen(), await listen()]
  const { urls } = await devServerMethods([second, 1, first])['dev.servers']({})
  expect(urls).toEqual([`http://localhost:${second}`, `http://localhost:${first}`])
})
