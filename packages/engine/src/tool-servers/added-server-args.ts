import type { AddedServer } from '@pelmoria/contract'
import { MCP_COPY } from './texts'
import { safeWebAddress } from './web-address'

const NAME = /^[a-z0-9][a-z0-9_-]{0,63}$/i
/** Names that the application and the Claude program use for their own servers. */
const RESERVED = /^(pelmoria([-_].*)?|google|claude[-_]?ai.*)$/i
const URL_MAX = 2048

/** The person's input for a new server. */
interface NewServer {
  name: unknown
  url: unknown
  transport: unknown
}

export const checkScope = (scope: unknown): AddedServer['scope'] => {
  if (scope !== 'user' && scope !== 'local') throw new Error(MCP_COPY.scope)
  return scope
}

const checkTransport = (transport: unknown): string => {
  if (transport !== 'http' && transport !== 'sse') throw new Error(MCP_COPY.transport)
  return transport
}

const checkName = (name: unknown): string => {
  if (typeof name !== 'string' || !NAME.test(name)) throw new Error(MCP_COPY.name)
  return name
}

const checkNotReserved = (name: string): string => {
  if (RESERVED.test(name)) throw new Error(MCP_COPY.reserved(name))
  return name
}

const checkUrl = (url: unknown): string => {
  const address = safeWebAddress(url)
  if (!address || address.username || address.password) throw new Error(MCP_COPY.url)
  if (String(url).length > URL_MAX || /[\s\p{Cc}]/u.test(String(url))) throw new Error(MCP_COPY.url)
  return String(url)
}

/** The arguments with which the Claude program adds a server. */
export const addArgs = (scope: AddedServer['scope'], { transport, name, url }: NewServer): string[] => [
  'mcp',
  'add',
  '--transport',
  checkTransport(transport),
  '--scope',
  scope,
  '--',
  checkNotReserved(checkName(name)),
  checkUrl(url),
]

export const removeArgs = (scope: AddedServer['scope'], name: unknown): string[] => [
  'mcp',
  'remove',
  '--scope',
  scope,
  '--',
  checkName(name),
]
