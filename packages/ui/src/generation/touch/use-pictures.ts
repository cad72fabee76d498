import type { EngineClient, Size } from '@pelmoria/contract'
import { useEffect, useRef, useState } from 'react'
import { loadPicture } from '../results/load-media'

export type Picture = Size & { src: string }

/** Loads a picture and its size. Rejects if the file is not a picture. */
const loadMeasured = (src: string): Promise<Picture> =>
  new Promise((resolve, reject) => {
    const image = new Image()
    image.onload = () => resolve({ src, width: image.naturalWidth, height: image.naturalHeight })
    image.onerror = reject
    image.src = src
  })

interface Read {
  version: number
  /** Undefined if the file cannot be shown. */
  picture?: Picture
}

/**
 * Loads the pictures of these files; null for one that cannot be shown. Inputs are loaded again for each version of the
 * graph, since a new picture keeps the old file name.
 */
export const usePictures = (
  client: EngineClient,
  sessionKey: string,
  files: readonly string[],
  graphVersion: number,
): ReadonlyMap<string, Picture | null> => {
  const [read, setRead] = useState<ReadonlyMap<string, Read>>(new Map())
  const known = useRef(read)
  const { call } = client
  const list = files.join('\n')

  // biome-ignore lint/correctness/useExhaustiveDependencies: `call` stands for the client
  useEffect(() => {
    let outdated = false
    const store = (file: string, one: Read) => {
      if (outdated) return
      known.current = new Map(known.current).set(file, one)
      setRead(known.current)
    }
    for (const file of new Set(list.split('\n').filter(Boolean))) {
      const version = file.startsWith('input/') ? graphVersion : 0
      if (known.current.get(file)?.version === version) continue
      loadPicture(client, sessionKey, file)
        .then(loadMeasured)
        .then(
          (picture) => store(file, { version, picture }),
          () => store(file, { version }),
        )
    }
    return () => {
      outdated = true
    }
  }, [call, sessionKey, list, graphVersion])

  return new Map([...read].map(([file, { picture }]) => [file, picture ?? null]))
}
