const LOOPBACK = ['127.0.0.1', 'localhost', '::1']

/**
 * What the environment lacks when it names a proxy. The application's own requests then take that way too, as far as
 * Node.js can (from 22.21 and 24.0 on), and nobody asks the proxy for this PC: Codex and Gemini, which reach the
 * application's tools over the network of this PC, would find none of them.
 * @param {NodeJS.ProcessEnv} env
 * @returns {NodeJS.ProcessEnv}
 */
export function proxyEnvironment(env) {
  const proxies = Object.entries(env).filter(([name, value]) => value && /^(https?|all)_proxy$/i.test(name))
  if (proxies.length === 0) return {}
  // Programs differ in which of the two names they read first.
  const direct = ['NO_PROXY', 'no_proxy'].map((name) => {
    const listed = (env[name] || env.NO_PROXY || env.no_proxy || '').split(/[,\s]+/).filter(Boolean)
    return [name, listed.includes('*') ? '*' : [...new Set([...listed, ...LOOPBACK])].join(',')]
  })
  const usable = proxies.every(([, address]) => isUsable(address ?? ''))
  return {
    ...(usable && { NODE_USE_ENV_PROXY: env.NODE_USE_ENV_PROXY ?? '1' }),
    ...Object.fromEntries(direct),
  }
}

/**
 * Node.js does not even start with an address that it cannot use, such as "proxy:8080", which most programs take.
 * @param {string} address
 */
function isUsable(address) {
  try {
    const { protocol, username, password } = new URL(address)
    decodeURIComponent(username + password)
    return protocol === 'http:' || protocol === 'https:'
  } catch {
    return false
  }
}
