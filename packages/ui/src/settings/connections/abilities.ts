/*
 * Turns the tool names that a server reports into short descriptions without duplicates, and tells
 * whether one of them sends something.
 */
import { connectorTool, type MethodResult } from '@pelmoria/contract'

export type ServerStatus = NonNullable<MethodResult<'zun.connections'>['servers']>[number]

/** Describes a server's tools in a few words each. Tools that send something come first. */
export const abilities = ({ name, tools }: ServerStatus): { words: string[]; sends: boolean } => {
  // Tool names carry the server's name with other characters replaced: "my server.v2" becomes
  // "my_server_v2".
  const server = name.replace(/[^\w-]/g, '_')
  const sendsByWord = new Map<string, boolean>()
  for (const tool of tools) {
    const described = connectorTool(`mcp__${server}__${tool}`)
    // Tools without a description are left out, so the words can be fewer than the tools.
    if (!described) continue
    const word = described.object ? `${described.object} ${described.action}` : described.action
    // Several tools can share a word. It counts as sending as soon as one of them sends, whatever
    // their order.
    sendsByWord.set(word, sendsByWord.get(word) || described.effect === 'send')
  }
  const all = [...sendsByWord.keys()]
  const sendingWords = all.filter((word) => sendsByWord.get(word))
  // A Set keeps the first position of a duplicate: with "read" and "send", of which the second
  // sends, the result is "send", "read".
  return { words: [...new Set([...sendingWords, ...all])], sends: sendingWords.length > 0 }
}
