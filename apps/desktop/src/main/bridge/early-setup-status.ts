import type { EngineClient, MethodName, MethodParams } from '@pelmoria/contract'

/**
 * Starts the checks of "setup.status" now, so that they run while the browser starts. The first "setup.status" from any
 * page gets their result; every later one checks again.
 */
export const withEarlySetupStatus = <Engine extends Pick<EngineClient, 'call'>>(engine: Engine): Engine => {
  const early = [engine.call('setup.status', {})]
  early[0]?.catch(() => {}) // The page gets the failure when it asks.
  return {
    ...engine,
    call: (method: MethodName, params: MethodParams<MethodName>) =>
      (method === 'setup.status' && early.pop()) || engine.call(method, params),
  }
}
