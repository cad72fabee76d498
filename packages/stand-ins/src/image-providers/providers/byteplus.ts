import { fields, records } from '@pelmoria/contract'
import type { Jobs } from '../jobs'
import { clipSize, makeClip } from '../media/clips'
import { bytesOfDataUri, Refused, type Route } from '../provider-requests'
import type { ProviderSwitches } from '../switches'

export const byteplusRoutes = (switches: ProviderSwitches, jobs: Jobs): Route[] => {
  const tokens = new Map<string, number>()
  return [
    [
      'POST',
      /^\/api\/v3\/contents\/generations\/tasks$/,
      ({ body }) => {
        const [words, first] = records(body.content)
        if (!body.model || words?.type !== 'text') throw new Refused(400, 'The model or the text is missing.')
        const size = clipSize(String(body.resolution), String(body.ratio), Number(body.duration))
        const image = bytesOfDataUri(fields(first?.image_url).url)
        const id = jobs.begin(() => switches.clip ?? makeClip(String(words.text), size, image), 'mp4')
        tokens.set(id, Math.round((size.width * size.height * 24 * size.seconds) / 1024))
        return { id }
      },
    ],
    [
      'GET',
      /^\/api\/v3\/contents\/generations\/tasks\/([^/]+)$/,
      (_, id = '') => {
        const { state, url } = jobs.poll(id)
        if (state !== 'done') return { id, status: state === 'queued' ? 'queued' : 'running' }
        return {
          id,
          status: 'succeeded',
          content: { video_url: url },
          usage: { completion_tokens: tokens.get(id) },
        }
      },
    ],
    [
      'DELETE',
      /^\/api\/v3\/contents\/generations\/tasks\/([^/]+)$/,
      (_, id = '') => {
        jobs.cancel(id)
        return {}
      },
    ],
  ]
}
