import { type FlowGraph, type FlowNode, finite } from '@pelmoria/contract'
import { STORY } from './texts'

export const hasShots = ({ nodes }: FlowGraph): boolean => nodes.some(({ kind }) => kind === 'shot')

/** The ids of the nodes that join a film's clips or a storyboard's pictures. */
const ENDS = ['cut', 'board']
/** The maximum number of nodes between a shot and the film: its clip, and edits such as trims and retouches. */
const MAX_STEPS = 4

/** The shot that a node was made from. */
const shotBehind = ({ nodes, edges }: FlowGraph, from: string): FlowNode | undefined => {
  let id = from
  for (let step = 0; step <= MAX_STEPS; step++) {
    const node = nodes.find((one) => one.id === id)
    if (!node || node.kind === 'shot') return node
    const into = edges.filter(({ to }) => to === id)
    const source = into.find(({ port }) => port === 'prompt') ?? into.find(({ port }) => port === 'video')
    if (!source) return undefined
    id = source.from
  }
  return undefined
}

/** The shots in the order of the film, then those that it does not use. */
export const shotsInOrder = (graph: FlowGraph): FlowNode[] => {
  const used = graph.edges
    .filter(({ to }) => ENDS.includes(to))
    .flatMap(({ from }) => shotBehind(graph, from) ?? [])
  return [...new Set([...used, ...graph.nodes.filter(({ kind }) => kind === 'shot')])]
}

/** The nodes that generate a shot: the pictures first, then the clips. */
export const picturesOf = ({ nodes, edges }: FlowGraph, shotId: string): string[] => {
  const drawing = edges.filter(({ from, port }) => from === shotId && port === 'prompt').map(({ to }) => to)
  const isPicture = (id: string) => nodes.some((node) => node.id === id && node.kind === 'generate')
  return [...drawing.filter(isPicture), ...drawing.filter((id) => !isPicture(id))]
}

/** The names of the characters and places in a shot. A style is not listed. */
const castOf = ({ nodes, edges }: FlowGraph, shotId: string): string[] =>
  edges
    .filter(({ to, port }) => to === shotId && port === 'card')
    .flatMap(({ from }) => {
      const { role, name } = nodes.find(({ id }) => id === from)?.params ?? {}
      return role !== 'style' && typeof name === 'string' && name ? [name] : []
    })

const labelIn = (labels: Readonly<Record<string, string>>, key: unknown): string | undefined =>
  typeof key === 'string' && Object.hasOwn(labels, key) ? labels[key] : undefined

/** The shot's camera settings, characters and places in one line. */
export const cameraLine = (graph: FlowGraph, { id, params }: FlowNode): string => {
  const { size, angle, move } = params
  const lens = finite(params.lens)
  const camera = [
    labelIn(STORY.size, size),
    labelIn(STORY.angle, angle),
    labelIn(STORY.move, move),
    lens && STORY.lens(lens),
  ].filter(Boolean)
  return [camera.join(' · '), castOf(graph, id).join(', ')].filter(Boolean).join(' — ')
}
