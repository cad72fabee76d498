import { connectorTool, type MethodResult } from '@pelmoria/contract'

export type ServerStatus = NonNullable<MethodResult<'zun.connections'>['servers']>[number]

/** Describes a server's tools in a few words each. Tools that send something come first. */
export const abilities = ({ name, tools }: ServerStatus): { words: string[]; sends: boolean } => {
  const server = name.replace(/[^\w-]/g, '_')
  const sending = new Map<string, boolean>()
  for (const tool of tools) {
    const described = connectorTool(`mcp__${server}__${tool}`)
    if (!described) continue
    const word = described.object ? `${described.object} ${described.action}` : described.action
    sending.set(word, sending.get(word) || described.effect === 'send')
  }
  const all = [...sending.keys()]
  const first = all.filter((word) => sending.get(word))
  return { words: [...new Set([...first, ...all])], sends: first.length > 0 }
}
