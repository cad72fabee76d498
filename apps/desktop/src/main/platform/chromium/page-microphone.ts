import type { Session } from './devtools'

const TRY_MICROPHONE = `navigator.mediaDevices.getUserMedia({ audio: true }).then(
  (stream) => (stream.getTracks().forEach((track) => track.stop()), true),
  (error) => error.name !== 'NotAllowedError',
)`

/**
 * Opens the microphone for a moment in one of our pages, which makes the system ask if it has not yet. False only when
 * it refuses: a missing microphone is for the one who uses it to report.
 */
export const microphoneAllowed = async (session: Session): Promise<boolean> => {
  const { result } = await session.send('Runtime.evaluate', {
    expression: TRY_MICROPHONE,
    awaitPromise: true,
    returnByValue: true,
  })
  return result.value !== false
}
