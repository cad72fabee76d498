import type { NodeKindName } from '@pelmoria/contract'
import type { NodeKind, NodeKinds } from '../flow/node-kind'
import { BASE_KINDS } from './base/base-kinds'
import { EDIT_KINDS } from './edit/edit-kinds'
import { VIDEO_NODE_KINDS } from './media/video-node-kinds'

const DEFINITIONS: NodeKinds<NodeKindName> = { ...BASE_KINDS, ...EDIT_KINDS, ...VIDEO_NODE_KINDS }

/** Every kind of node, in the order in which messages list them. */
export const NODE_KINDS = Object.fromEntries(
  Object.entries(DEFINITIONS).map(([kind, definition]) => [kind, { kind, ...definition }]),
) as Record<NodeKindName, NodeKind>

/** The kind with this name. `hasOwn`, since the name is untrusted and could be "constructor". */
export const nodeKind = (name: string): NodeKind | undefined =>
  Object.hasOwn(NODE_KINDS, name) ? NODE_KINDS[name as NodeKindName] : undefined
