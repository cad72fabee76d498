import type { Launch } from '../launch'
import { mergeEnv } from '../merge-env'
import type { Environment } from '../search-path'

/** The environment of all Codex programs that the engine starts. */
export const codexSpawnEnv = (launch: Launch, extra: Environment = {}): Record<string, string> => {
  const env = mergeEnv(
    process.platform,
    process.env,
    extra,
    // The person's own settings may start the team network's tool server too. This tells the server that the
    // application delivers the messages.
    { PELMORIA_NETWORK_HOST_DELIVERY: '1' },
    launch.env ?? {},
  )
  // Codex does not read NODE_EXTRA_CA_CERTS. Without a company's root certificate it would wait for an answer forever.
  const { NODE_EXTRA_CA_CERTS: root } = env
  return root && !env.SSL_CERT_FILE ? { CODEX_CA_CERTIFICATE: root, ...env } : env
}
