/*
 * Opens real sockets and checks which ports the scan reports.
 */
import { type AddressInfo, createServer } from 'node:net'
import { networkInterfaces } from 'node:os'
import { expect, onTestFinished, test } from 'vitest'
import { devServerMethods } from './methods'

const listen = async (host = '127.0.0.1'): Promise<number> => {
  const server = createServer()
  // Port 0 lets the system choose a free port, known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, host, resolve))
  onTestFinished(() => void server.close())
  return (server.address() as AddressInfo).port
}

/**
 * Without an IPv6 loopback, the second server uses IPv4 too.
 */
const hasIpv6 = Object.values(networkInterfaces()).some((all) =>
  all?.some(({ address }) => address === '::1'),
)

test('only ports where somebody listens are named, in their order', async () => {
  const [first, second] = [await listen(), await listen(hasIpv6 ? '::1' : undefined)]
  // The later server is passed first, to show that the result follows the order of the input.
  const { urls } = await devServerMethods([second, 1, first])['dev.servers']({})
  expect(urls).toEqual([`http://localhost:${second}`, `http://localhost:${first}`])
})
