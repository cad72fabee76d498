/*
 * Builds both Blender nodes from one definition that differs in its output type. Results are
 * cached, and the hash of the scene files serves as the salt, so that a changed file is noticed
 * although the parameters are the same.
 */
import type { BLENDER_KINDS } from '@pelmoria/contract'
import type { KindDefinition, NodeKinds } from '../../flow/node-kind'
import { str } from '../params'
import { checkBlenderNode } from './check-node'
import { render } from './render'
import { filesHash } from './scene-files'

const blenderNode = (output: 'image' | 'video'): KindDefinition => ({
  inputs: {},
  output,
  where: 'local',
  paid: false,
  cached: true,
  makes: ({ params }) => (Array.isArray(params.stills) ? params.stills.length : 1),
  check: (node) => checkBlenderNode(node, output),
  salt: filesHash,
  // A script of blanks counts as none, as it does in `writeJob`.
  runsCode: ({ params }) => (str(params.script).trim() ? str(params.script) : undefined),
  run: (context) => render(context, output),
})

export const BLENDER_NODE_KINDS: NodeKinds<(typeof BLENDER_KINDS)[number]> = {
  blender_image: blenderNode('image'),
  blender_video: blenderNode('video'),
}
