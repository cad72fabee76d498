import type { EngineClient } from '@pelmoria/contract'
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { Lightbox } from '../../attachments'
import { LoadingState } from '../../kit'
import { isAudioFile, isVideoFile } from '../media-file'
import { IMG, VID } from '../texts'
import { loadPicture, loadVideo } from './load-media'

interface Props {
  client: EngineClient
  sessionKey: string
  file: string
  /** Buttons for the result. */
  actions: ReactNode
  onFailed: (error: unknown) => void
  onClose: () => void
}

/** Shows one result as large as the window. */
export const Viewer = ({ client, sessionKey, file, actions, onFailed, onClose }: Props) => {
  const plays = isVideoFile(file) || isAudioFile(file)
  const [problem, setProblem] = useState<string>()
  const src = useSource(client, sessionKey, file, plays, (error) => {
    if (plays) onClose()
    else setProblem((error as Error).message)
    onFailed(error)
  })
  const name = VID.play(file)
  return (
    <Lightbox label={IMG.open(file)} onClose={onClose}>
      {problem && <p role="alert">{problem}</p>}
      {!src && !problem && (
        <LoadingState className="flex-none text-white">{plays ? VID.loading : undefined}</LoadingState>
      )}
      {src && isAudioFile(file) && (
        // biome-ignore lint/a11y/useMediaCaption: a generated sound has none
        <audio src={src} controls autoPlay aria-label={name} className="w-full max-w-120" />
      )}
      {src && isVideoFile(file) && (
        // biome-ignore lint/a11y/useMediaCaption: a generated video has none
        <video src={src} controls autoPlay playsInline aria-label={name} className="min-h-0 max-w-full" />
      )}
      {src && !plays && <img src={src} alt={file} className="min-h-0 max-w-full flex-1 object-contain" />}
      {!plays && (
        <div data-keep className="flex shrink-0 gap-2">
          {actions}
        </div>
      )}
    </Lightbox>
  )
}

/**
 * The address of the loaded file. A video's address holds its bytes in memory, and is revoked when it is no longer
 * shown.
 */
const useSource = (
  client: EngineClient,
  sessionKey: string,
  file: string,
  plays: boolean,
  onFailed: (error: unknown) => void,
): string | undefined => {
  const [src, setSrc] = useState<string>()
  const failed = useEffectEvent(onFailed)
  const { call } = client
  // biome-ignore lint/correctness/useExhaustiveDependencies: `call` stands for the client
  useEffect(() => {
    let link: string | undefined
    let closed = false
    const release = () => {
      if (plays && link) URL.revokeObjectURL(link)
    }
    const load = plays ? loadVideo : loadPicture
    load(client, sessionKey, file).then(
      (loaded) => {
        link = loaded
        if (closed) release()
        else setSrc(loaded)
      },
      (error) => closed || failed(error),
    )
    return () => {
      closed = true
      release()
    }
  }, [call, sessionKey, file, plays])
  return src
}
