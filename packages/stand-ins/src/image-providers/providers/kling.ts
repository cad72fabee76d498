import { createHmac } from 'node:crypto'
import { fields, finite, parseJson } from '@pelmoria/contract'
import type { Jobs } from '../jobs'
import { clipSize, makeClip } from '../media/clips'
import { type ProviderRequest, Refused, type Route } from '../provider-requests'
import type { ProviderSwitches } from '../switches'

/** The only accepted key: to check a signed token, the stand-in must know the secret. */
export const KLING_KEY = 'demo-access:demo-secret'

const checkToken = ({ key }: ProviderRequest): void => {
  const [access, secret = ''] = KLING_KEY.split(':')
  const [header = '', claims = '', signature] = key.split('.')
  const { iss, exp, nbf } = fields(parseJson(Buffer.from(claims, 'base64url').toString()))
  const signed = createHmac('sha256', secret).update(`${header}.${claims}`).digest('base64url')
  const now = Date.now() / 1000
  const isValid =
    iss === access && signature === signed && (finite(nbf) ?? now) <= now && (finite(exp) ?? 0) > now
  if (!isValid) throw new Refused(401, 'Auth failed')
}

export const klingRoutes = (switches: ProviderSwitches, jobs: Jobs): Route[] => [
  [
    'POST',
    /^\/v1\/videos\/(text2video|image2video)$/,
    (request) => {
      checkToken(request)
      const { prompt, image, aspect_ratio = '16:9', duration } = request.body
      const size = clipSize('720p', String(aspect_ratio), Number(duration))
      const first = image ? Buffer.from(String(image), 'base64') : undefined
      const id = jobs.begin(() => switches.clip ?? makeClip(String(prompt), size, first), 'mp4')
      return { code: 0, message: 'SUCCEED', data: { task_id: id, task_status: 'submitted' } }
    },
  ],
  [
    'GET',
    /^\/v1\/videos\/(?:text2video|image2video)\/([^/]+)$/,
    (request, id = '') => {
      checkToken(request)
      const { state, url } = jobs.poll(id)
      const status = { queued: 'submitted', working: 'processing', done: 'succeed' }[state]
      const result = state === 'done' && { task_result: { videos: [{ id, url }] } }
      return { code: 0, message: 'SUCCEED', data: { task_id: id, task_status: status, ...result } }
    },
  ],
]
