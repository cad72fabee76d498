import type { MethodResult } from '@pelmoria/contract'

export type ListedServer = MethodResult<'mcp.list'>['servers'][number]

/** Reached over the web, so that one can sign in to it. */
export const remote = ({ transport }: ListedServer): boolean => transport === 'http' || transport === 'sse'

export const serverKey = ({ scope, projectId, name }: ListedServer): string =>
  `${scope}:${projectId ?? ''}:${name}`
