import type { Environment } from './search-path'

/** Environment variables with secrets of the application. */
const APP_SECRET = /^PELMORIA_\w*(TOKEN|SECRET|KEY)S?$/i

/** The environment without the application's secrets, for agent programs. */
export const withoutAppSecrets = (environment: Environment): Environment =>
  Object.fromEntries(Object.entries(environment).filter(([name]) => !APP_SECRET.test(name)))
