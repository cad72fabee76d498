// For the node kinds that save their results as files named by `params.name`.
import { extensionOf, type FlowNode } from '@pelmoria/contract'
import type { MediaValue } from '../flow/flow-value'
import type { RunContext } from '../flow/run-context'
import type { Check } from './params'
import { plainName } from './plain-name'

const outputName = ({ params }: FlowNode): string | undefined => plainName(params.name, 60)

export const needsName =
  (node: FlowNode): Check =>
  () =>
    outputName(node) ? null : 'params.name (plain letters, digits, - _) is required'

/** Saves the files in the outputs folder, numbered if there are several. */
export const saveNamed = async (context: RunContext, files: readonly MediaValue[]): Promise<MediaValue[]> => {
  const saved: MediaValue[] = []
  for (const [i, file] of files.entries()) {
    const number = files.length > 1 ? `-${i + 1}` : ''
    const name = `${outputName(context.node)}${number}.${extensionOf(file.mediaType)}`
    saved.push(await context.save(name, file))
  }
  return saved
}
