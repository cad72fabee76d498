// The node kinds that make sound from a text with a cloud model.
import type { AUDIO_MODEL_KINDS } from '@pelmoria/contract'
import type { SoundMode } from '../../flow/model-adapter'
import type { KindDefinition, NodeKinds } from '../../flow/node-kind'
import { promptOf } from '../inputs'
import { MODEL_NODE_COPY } from '../media/texts'
import { modeFault, modelParams, needModelParams, needsPrompt, promptPort } from '../model-node'

type SoundKind = (typeof AUDIO_MODEL_KINDS)[number]

/** Which kind of node uses which mode of a sound model. */
export const AUDIO_MODE_KINDS: Readonly<Record<SoundMode, SoundKind>> = {
  speech: 'text_to_speech',
  music: 'music',
  sfx: 'sound_effect',
}

const SPEECH_MAX = 5000
const PROMPT_MAX = 4000
const MISSING = 'model is required (a sound model, image_models output "audio")'

const audioModel = (mode: SoundMode): KindDefinition => {
  // The same limit serves the check, the price of a text not yet known and the test in `run`, so a
  // change here moves all three together.
  const longest = mode === 'speech' ? SPEECH_MAX : PROMPT_MAX
  return {
    portable: true,
    modelOutput: 'audio',
    inputs: { prompt: promptPort(needsPrompt) },
    output: 'audio',
    where: 'cloud',
    paid: true,
    cached: true,
    check: (node, models) =>
      modeFault(node, models, {
        mode,
        kinds: AUDIO_MODE_KINDS,
        // A model without an audio part gives undefined, which `modeFault` turns into MISSING.
        modesOf: ({ audio }) => audio?.modes,
        modelMissing: MISSING,
        promptMax: longest,
        promptTooLong: `prompt is too long (≤ ${longest} characters)`,
      }),
    estimate: (node, model, _, inputs) => {
      const params = modelParams(node, model)
      // A node that cannot run is priced at 0; `check` tells what is wrong with it.
      if (typeof params === 'string' || !model.audio) return 0
      // An input text that does not exist yet is priced at the maximum length.
      return model.audio.estimate(params, inputs ? promptOf({ node, inputs }) : 'x'.repeat(longest))
    },
    run: async (context) => {
      const { node, model } = context
      if (!model) throw new Error(MISSING)
      const params = needModelParams(node, model)
      const prompt = promptOf(context)
      // A connected prompt port can still deliver only blank text, so this can fail where `check`
      // found nothing.
      if (prompt === '') throw new Error(MODEL_NODE_COPY.noPrompt)
      // Measures the whole joined text, since `check` sees only the `prompt` parameter and
      // connected texts add to it. Up to 5000 letters go through for speech, 4000 for the other
      // modes.
      if (prompt.length > longest) throw new Error(MODEL_NODE_COPY.textTooLong(longest))
      return context.audio(model, { mode, prompt, params })
    },
  }
}

export const SOUND_NODE_KINDS: NodeKinds<SoundKind> = {
  text_to_speech: audioModel('speech'),
  music: audioModel('music'),
  sound_effect: audioModel('sfx'),
}
