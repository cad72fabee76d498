/*
 * Describes the input of video_story to agents as a zod schema: the look of the film, its models,
 * the cards and the shots. It checks types and a few fixed choices, while rules that link fields,
 * such as a shot that names a card, are not checked here.
 */
import type { ToolKit } from '../../tool-servers'
import { FIELD_TEXTS as WORDS } from './texts'

/** The input of "video_story". The compiler validates the rest and has better error messages. */
export const storyShape = ({ z }: ToolKit) => {
  const text = z.string()
  const optional = text.optional()
  const number = z.number()
  // Used for both the keyframe and the video model. Each use adds its own description to a copy.
  const model = z.object({ model: text, params: z.record(text, z.unknown()).optional() }).optional()
  const card = z.object({
    id: text,
    role: z.enum(['character', 'location']),
    name: text,
    description: text.describe(WORDS.description),
    refs: z.array(text).optional().describe(WORDS.refs),
  })
  // A shot needs only scene, duration and action. Limits such as whole seconds stand in the
  // descriptions and are not enforced by this shape.
  const shot = z.object({
    id: optional.describe(WORDS.shotId),
    scene: number,
    shot: number.optional(),
    duration: number.describe(WORDS.duration),
    action: text,
    dialogue: optional,
    characters: z.array(text).optional().describe(WORDS.characters),
    location: optional.describe(WORDS.location),
    size: optional,
    angle: optional,
    move: optional,
    lens: number.optional().describe(WORDS.lens),
    light: optional,
    camera: optional.describe(WORDS.camera),
  })
  // An empty list of shots passes here, but a missing one does not.
  return z
    .object({
      title: optional,
      style: optional.describe(WORDS.style),
      aspect: z.enum(['16:9', '9:16', '1:1']).optional(),
      stage: z.enum(['storyboard', 'video']).optional().describe(WORDS.stage),
      keyframe: model.describe(WORDS.keyframe),
      video: model.describe(WORDS.videoModel),
      output: optional.describe(WORDS.output),
      cards: z.array(card).optional(),
      shots: z.array(shot),
    })
    .describe(WORDS.story)
}
