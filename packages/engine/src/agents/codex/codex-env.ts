import type { Launch } from '../launch'
import { mergeEnv } from '../merge-env'
import type { Environment } from '../search-path'

/** The environment of every Codex program that the engine starts. */
export const codexSpawnEnv = (launch: Launch, extra: Environment = {}): Record<string, string> =>
  mergeEnv(
    process.platform,
    process.env,
    extra,
    // As for the team network's tool server, which Codex may start from the person's own settings.
    { PELMORIA_NETWORK_HOST_DELIVERY: '1' },
    launch.env ?? {},
  )
