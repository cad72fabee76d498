import { makePicture } from '../media/pictures'
import { type ProviderRequest, Refused, type Route } from '../provider-requests'
import type { ProviderSwitches } from '../switches'

export const openaiRoutes = (switches: ProviderSwitches): Route[] => {
  const answer = async (given: (name: string) => unknown, source?: Buffer) => {
    const [width, height] = String(given('size')).split('x').map(Number)
    if (!given('model') || !width || !height) throw new Refused(400, 'Invalid value for model or size.')
    const ground = given('background') === 'transparent' ? 'transparent' : undefined
    const count = Number(given('n')) - switches.missingPictures
    const pictures = Array.from({ length: count }, async (_, index) => {
      // The spaces make the prompts differ, and thus also the pictures.
      const prompt = `${given('prompt')}${' '.repeat(index)}`
      const picture = switches.picture ?? (await makePicture({ prompt, width, height, source, ground }))
      return { b64_json: picture.toString('base64') }
    })
    return { created: Math.floor(Date.now() / 1000), data: await Promise.all(pictures) }
  }
  return [
    ['POST', /^\/v1\/images\/generations$/, ({ body }) => answer((name) => body[name])],
    [
      'POST',
      /^\/v1\/images\/edits$/,
      async ({ form }) => answer((name) => form?.get(name), await firstImage(form)),
    ],
  ]
}

const firstImage = async (form: ProviderRequest['form']): Promise<Buffer> => {
  const image = form?.get('image[]')
  if (!(image instanceof Blob)) throw new Refused(400, 'Missing required parameter: image.')
  return Buffer.from(await image.arrayBuffer())
}
