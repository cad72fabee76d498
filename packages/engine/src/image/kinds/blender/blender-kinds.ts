import type { BLENDER_KINDS } from '@pelmoria/contract'
import type { NodeKind, NodeKinds } from '../../flow/node-kind'
import { str } from '../params'
import { checkBlenderNode } from './check-node'
import { render } from './render'
import { filesHash } from './scene-files'

type BlenderKind = (typeof BLENDER_KINDS)[number]

const blenderNode = <Kind extends BlenderKind>(
  kind: Kind,
  output: 'image' | 'video',
): NodeKind & { kind: Kind } => ({
  kind,
  inputs: {},
  output,
  where: 'local',
  paid: false,
  cached: true,
  makes: ({ params }) => (Array.isArray(params.stills) ? params.stills.length : 1),
  check: (node) => checkBlenderNode(node, output),
  salt: filesHash,
  runsCode: ({ params }) => (str(params.script).trim() ? str(params.script) : undefined),
  run: (context) => render(context, output),
})

export const BLENDER_NODE_KINDS: NodeKinds<BlenderKind> = {
  blender_image: blenderNode('blender_image', 'image'),
  blender_video: blenderNode('blender_video', 'video'),
}
