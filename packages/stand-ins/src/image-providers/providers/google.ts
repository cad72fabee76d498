import { type Fields, fields, records } from '@pelmoria/contract'
import type { Jobs } from '../jobs'
import { clipSize, makeClip, processClip } from '../media/clips'
import { melody } from '../media/melody'
import { makePicture } from '../media/pictures'
import { Refused, type Route } from '../provider-requests'
import type { ProviderSwitches } from '../switches'

const FILES = 'https://generativelanguage.googleapis.com/v1beta/files'
/** The real model chooses the length of a new video itself. Here it is always this one. */
const CLIP_SECONDS = 6
const SONG_SECONDS: Record<string, number | undefined> = { 'lyria-3.5': 60, 'lyria-3-clip-preview': 30 }

/** Reads the input in any of its formats. */
const readInput = (input: unknown) => {
  const parts = typeof input === 'string' ? [{ type: 'text', text: input }] : records(input)
  const items = parts.flatMap((part): Fields[] =>
    part.type === 'user_input' ? records(part.content) : [part],
  )
  const dataOf = (type: string) => {
    const found = items.find((item) => item.type === type)
    return found && Buffer.from(String(found.data), 'base64')
  }
  const prompt = items.flatMap((item) => (item.type === 'text' ? [item.text] : [])).join('\n')
  return { prompt, image: dataOf('image'), video: dataOf('video') }
}

/** "16:9" at "2K" has as many pixels as a square with sides of 2048. */
const sizeOf = ({ aspect_ratio, image_size = '1K' }: Fields) => {
  const [across = 1, down = 1] = String(aspect_ratio).split(':').map(Number)
  const side = 1024 * Number.parseInt(String(image_size), 10)
  const roundTo16 = (length: number) => 16 * Math.round(length / 16)
  return {
    width: roundTo16(side * Math.sqrt(across / down)),
    height: roundTo16(side * Math.sqrt(down / across)),
  }
}

export const googleRoutes = (switches: ProviderSwitches, jobs: Jobs): Route[] => {
  const picture = async ({ input, response_format }: Fields) => {
    const { prompt, image: source } = readInput(input)
    const ground = prompt.includes('#00FF00') ? 'green' : undefined // the application removes this background
    const made =
      switches.picture ?? (await makePicture({ prompt, ...sizeOf(fields(response_format)), source, ground }))
    return { type: 'image', mime_type: 'image/png', data: made.toString('base64') }
  }
  const clip = async ({ input, response_format }: Fields) => {
    const { resolution, aspect_ratio } = fields(response_format)
    const { prompt, image, video } = readInput(input)
    if (switches.clip) return switches.clip
    if (video) return processClip(video, 'extend')
    const size = clipSize(String(resolution), String(aspect_ratio), CLIP_SECONDS)
    return makeClip(prompt, size, image)
  }
  const sound = ({ model, input }: Fields) => {
    const { prompt } = readInput(input)
    return switches.sound ?? melody(prompt, SONG_SECONDS[String(model)] ?? Math.max(1, prompt.length / 6))
  }

  return [
    [
      'POST',
      /^\/v1beta\/interactions$/,
      async ({ body }) => {
        const { type } = fields(body.response_format)
        if (type === 'image') return { outputs: switches.missingPictures > 0 ? [] : [await picture(body)] }
        if (type === 'video' && body.background !== true) throw new Refused(400, 'Videos need background.')
        const id =
          type === 'video'
            ? jobs.begin(() => clip(body), 'mp4', FILES)
            : jobs.begin(() => sound(body), 'wav', FILES)
        return { id, status: 'in_progress' }
      },
    ],
    [
      'GET',
      /^\/v1beta\/interactions\/([^/]+)$/,
      async (_, id = '') => {
        const { state, url } = jobs.poll(id)
        if (state !== 'done') return { id, status: 'in_progress' }
        const type = url.endsWith('.mp4') ? 'video' : 'audio'
        const bytes = type === 'audio' && !switches.soundAsUrl && (await jobs.file(new URL(url)))
        return {
          id,
          status: 'completed',
          outputs: [
            { type, ...(bytes ? { mime_type: 'audio/wav', data: bytes.toString('base64') } : { uri: url }) },
          ],
        }
      },
    ],
  ]
}
