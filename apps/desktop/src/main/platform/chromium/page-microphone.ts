import type { Session } from './devtools'

const TRY_MICROPHONE = `navigator.mediaDevices.getUserMedia({ audio: true }).then(
  (stream) => (stream.getTracks().forEach((track) => track.stop()), true),
  (error) => error.name !== 'NotAllowedError',
)`

/**
 * Opens the microphone for a moment in one of our pages, so that the system asks for permission if it has not done so
 * yet. Resolves with false only if the system refuses. A missing microphone is reported when it is used.
 */
export const tryMicrophone = async (session: Session): Promise<boolean> => {
  const { result } = await session.send('Runtime.evaluate', {
    expression: TRY_MICROPHONE,
    awaitPromise: true,
    returnByValue: true,
  })
  return result.value !== false
}
