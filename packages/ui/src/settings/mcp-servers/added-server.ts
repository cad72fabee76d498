import type { MethodResult } from '@pelmoria/contract'

export type ListedServer = MethodResult<'mcp.list'>['servers'][number]

/** Whether the server is reached over HTTP. Only such servers have a sign-in. */
export const isRemote = ({ transport }: ListedServer): boolean => transport === 'http' || transport === 'sse'

export const serverKey = ({ scope, projectId, name }: ListedServer): string =>
  `${scope}:${projectId ?? ''}:${name}`
