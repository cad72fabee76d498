import type { ShellBrowser } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { lazyComponent } from '../../kit'
import { useWakeLock } from '../../kit/use-wake-lock'
import type { ScreenHost } from '../../routes/screen'
import { deriveRecordingBar, isCapturing } from '../recorder/derived'
import { useMeetingRecorder } from '../recorder/follow-meetings'
import { useMeetingRecorderStore } from '../recorder/store'

const RecordingBar = lazyComponent(async () => (await import('./recording-bar')).RecordingBar)
const MeetMicBar = lazyComponent(async () => (await import('./meet-mic-bar')).MeetMicBar)

/** The bars above every screen. Their code loads when the first bar is needed. */
export const MeetingBars = ({ client, shell, onRoute }: Pick<ScreenHost, 'client' | 'shell' | 'onRoute'>) => {
  useMeetingRecorder(client)
  // Nobody touches a phone or a laptop during a meeting. If it went to sleep, the recording would end.
  useWakeLock(useMeetingRecorderStore(isCapturing))
  const hasBar = useMeetingRecorderStore((state) => deriveRecordingBar(state, client) !== null)
  const micKeys = useMicKeys(shell?.browser)
  return (
    <>
      {hasBar && <RecordingBar client={client} onOpen={(id) => onRoute({ kind: 'meeting', id })} />}
      {micKeys.length > 0 && <MeetMicBar client={client} keys={micKeys} onRoute={onRoute} />}
    </>
  )
}

/** The conversations whose browser tabs use the microphone, in the order in which they started to. */
const useMicKeys = (browser?: ShellBrowser) => {
  const [keys, setKeys] = useState<string[]>([])
  useEffect(() => {
    if (!browser) return
    let following = true
    const setMicUse = (key: string, mic: boolean) =>
      setKeys((now) => {
        if (now.includes(key) === mic) return now
        return mic ? [...now, key] : now.filter((other) => other !== key)
      })
    browser
      .micKeys()
      .then((held) => {
        for (const key of following ? held : []) setMicUse(key, true)
      })
      .catch(() => {}) // the state events still come
    const unsubscribe = browser.onState(({ sessionKey, mic }) => setMicUse(sessionKey, mic))
    return () => {
      following = false
      unsubscribe()
    }
  }, [browser])
  return keys
}
