// Input nodes for clips and sounds, and the output node for finished clips.
import type { NodeKinds } from '../../flow/node-kind'
import { fileInputNode } from '../file-input'
import { filesIn } from '../inputs'
import { needsName, saveNamed } from '../named-outputs'
import { always, first, only } from '../params'
import { INPUT_COPY } from './texts'

/**
 * One limit for clips and sounds. The error text states 512MB too, so both have to change
 * together.
 */
const maxBytes = 512 * 1024 * 1024

export const MEDIA_INPUT_KINDS: NodeKinds<'video_input' | 'audio_input'> = {
  video_input: fileInputNode({ type: 'video', maxBytes, copy: INPUT_COPY.video }),
  audio_input: fileInputNode({ type: 'audio', maxBytes, copy: INPUT_COPY.audio }),
}

/**
 * No port leads on from here, yet run reports the saved files as its values. It is not cached,
 * because its purpose is the saving itself.
 */
export const VIDEO_OUTPUT_KIND: NodeKinds<'video_output'> = {
  video_output: {
    inputs: { video: { type: 'video', multi: true, required: always } },
    output: null,
    where: 'local',
    paid: false,
    cached: false,
    // Unknown parameters are reported before a missing or unusable name.
    check: (node) => first(only(node.params, ['name']), needsName(node)),
    run: async (context) => ({
      values: await saveNamed(context, filesIn(context, 'video', 'video')),
      costUsd: 0,
    }),
  },
}
