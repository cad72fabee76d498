/*
 * Compares what `proxyEnvironment` adds for different proxy settings; each row holds a title, the
 * environment and the expected additions.
 */
import { expect, test } from 'vitest'
import { proxyEnvironment } from './proxy-environment.mjs'

const proxy = 'http://proxy:8080'
const LOOPBACK = '127.0.0.1,localhost,::1'
const both = (list: string) => ({ NODE_USE_ENV_PROXY: '1', NO_PROXY: list, no_proxy: list })

test.for([
  ['without a proxy nothing changes', { HTTP_PROXY: '', NO_PROXY: 'a' }, {}],
  ['this PC is never asked for through a proxy', { https_proxy: proxy }, both(LOOPBACK)],
  [
    'what the person excepted stays excepted',
    { HTTP_PROXY: proxy, no_proxy: '.corp.kr, localhost' },
    both('.corp.kr,localhost,127.0.0.1,::1'),
  ],
  [
    'each name keeps its own list',
    { HTTP_PROXY: proxy, NO_PROXY: 'a', no_proxy: '*', NODE_USE_ENV_PROXY: '0' },
    { NODE_USE_ENV_PROXY: '0', NO_PROXY: `a,${LOOPBACK}`, no_proxy: '*' },
  ],
  ...['proxy:8080', '10.0.0.1:8080', 'socks5h://proxy:1080', 'http://kim:5%@proxy:8080'].map(
    (address) =>
      [
        `Node.js would not start with ${address}`,
        { HTTP_PROXY: proxy, https_proxy: address },
        { NO_PROXY: LOOPBACK, no_proxy: LOOPBACK },
      ] as const,
  ),
] as const)('%s', ([, env, added]) => {
  expect(proxyEnvironment(env)).toEqual(added)
})
