const LOOPBACK = ['127.0.0.1', 'localhost', '::1']

/**
 * Returns additional variables if the environment sets a proxy. They make Node.js use the proxy too (since 22.21 and
 * 24.0), and exclude this PC from it: Codex and Gemini reach the application's tools on the loopback address, which a
 * proxy cannot.
 * @param {NodeJS.ProcessEnv} env
 * @returns {NodeJS.ProcessEnv}
 */
export function proxyEnvironment(env) {
  const proxies = Object.entries(env).filter(([name, value]) => value && /^(https?|all)_proxy$/i.test(name))
  if (proxies.length === 0) return {}
  // Some programs read the upper-case name first, others the lower-case one, so set both.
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
 * Node.js does not start with a proxy address that it cannot parse, such as "proxy:8080", which most programs accept.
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
