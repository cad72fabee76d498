import { type DesignFrame, type EngineClient, fillPictures, MAX_FRAME_NAMES } from '@pelmoria/contract'
import { pictureUrls } from './pictures'

/** Up to `MAX_FRAME_NAMES` slides with their pictures. `rest` names those that did not fit into the reply. */
export const readFrames = async (
  client: EngineClient,
  sessionKey: string,
  deck: string,
  names: string[],
): Promise<{ frames: DesignFrame[]; rest: string[] }> => {
  const { frames, pictures, rest } = await client.call('slides.frames', { sessionKey, deck, names })
  const urls = await pictureUrls(client, sessionKey, deck, pictures)
  return {
    frames: frames.map((frame) => ({
      ...frame,
      html: fillPictures(frame.html, pictures, ({ token }) => urls.get(token)),
    })),
    rest: rest ?? [],
  }
}

/** Reads any number of slides, in the given order. Slides that cannot be read are left out. */
export const readAllFrames = async (
  client: EngineClient,
  sessionKey: string,
  deck: string,
  names: readonly string[],
): Promise<DesignFrame[]> => {
  const all: DesignFrame[] = []
  const left = [...names]
  while (left.length) {
    const { frames, rest } = await readFrames(client, sessionKey, deck, left.splice(0, MAX_FRAME_NAMES))
    all.push(...frames)
    left.unshift(...rest)
  }
  return all
}
