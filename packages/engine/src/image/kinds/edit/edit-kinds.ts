import type { NodeKindName } from '@pelmoria/contract'
import type { NodeKinds } from '../../flow/node-kind'
import { ADJUST_KINDS } from './adjust'
import { COMPOSITE_KIND } from './composite'
import { MASK_KINDS } from './masks'
import { PAINT_KINDS } from './paint'
import { REMOVE_BG_KIND } from './remove-bg'
import { TEXT_KIND } from './text'

/** The kinds that change pictures, except `resize` and `crop`, in the order in which they are listed. */
export const EDIT_KINDS = {
  ...MASK_KINDS,
  ...PAINT_KINDS,
  ...REMOVE_BG_KIND,
  ...COMPOSITE_KIND,
  ...TEXT_KIND,
  ...ADJUST_KINDS,
} satisfies Partial<NodeKinds<NodeKindName>>
