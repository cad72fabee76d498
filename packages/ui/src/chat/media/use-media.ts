import { useEffect, useMemo, useState } from 'react'
import { dataUrl, readBase64 } from '../../attachments'
import { olderPc } from '../../client/older-pc'
import { UI } from '../../texts'
import type { MediaLoader } from './chat-media-loader'

export const failureText = (error: Error): string =>
  olderPc(error) ? UI.chatMediaOldPc : error.message || UI.chatMediaFailed

interface Shown {
  src: string
  isVideo: boolean
}

/** Loads a file once, both for showing and for saving it. Only after a failure it is loaded again. */
export const useMedia = (load: MediaLoader, path: string, wanted: boolean) => {
  const read = useMemo(() => {
    let reading: Promise<Blob> | undefined
    return () => {
      reading ??= load(path).catch((error) => {
        reading = undefined
        throw error
      })
      return reading
    }
  }, [load, path])
  const [shown, setShown] = useState<Shown>()
  const [problem, setProblem] = useState<string>()

  useEffect(() => {
    if (!wanted || problem !== undefined) return
    let cancelled = false
    let src = ''
    const release = () => URL.revokeObjectURL(src) // Only a video has an object URL to release.
    const show = async () => {
      const file = await read()
      const isVideo = file.type.startsWith('video/')
      src = isVideo
        ? URL.createObjectURL(file)
        : dataUrl({ mediaType: file.type, data: await readBase64(file) })
      if (cancelled) release()
      else setShown({ src, isVideo })
    }
    show().catch((error) => cancelled || setProblem(failureText(error)))
    return () => {
      cancelled = true
      release()
      setShown(undefined)
    }
  }, [read, wanted, problem])

  return { read, shown, problem, retry: () => setProblem(undefined) }
}
