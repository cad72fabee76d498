import type { Environment } from './search-path'

/** Variables that hold secrets of the application itself. */
const APP_SECRET = /^PELMORIA_\w*(TOKEN|SECRET|KEY)S?$/i

/** The environment as an agent program may inherit it. */
export const withoutAppSecrets = (environment: Environment): Environment =>
  Object.fromEntries(Object.entries(environment).filter(([name]) => !APP_SECRET.test(name)))
