/*
 * Appends fixed paths to the configured addresses. `apiUrl` is used exactly as given, so it must
 * not end in a slash, or the result would contain a double one.
 */
import type { CloudConfig } from './config'

type Api = Pick<CloudConfig, 'apiUrl'>

export const authFunctionUrl = ({ apiUrl }: Api): string => `${apiUrl}/functions/v1/pelmoria-auth`

export const githubLinkUrl = ({ apiUrl }: Api): string =>
  `${apiUrl}/functions/v1/next-github-link/v1/github/link`

export const networkProofUrl = ({ apiUrl }: Api): string =>
  `${apiUrl}/functions/v1/network-proof/v1/network/proof`

export const imageProxyUrl = ({ apiUrl }: Api): string => `${apiUrl}/functions/v1/next-image-proxy`

export const changesUrl = ({ apiUrl }: Api): string => `${apiUrl}/v1/changes`

export const supabaseAuthorizeUrl = ({ supabaseUrl }: CloudConfig): string =>
  `${new URL(supabaseUrl).origin}/auth/v1/authorize`
