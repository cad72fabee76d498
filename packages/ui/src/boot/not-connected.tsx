import { CodeBlock, surfaceClass } from '../kit'
import { BOOT_COPY } from './texts'

/** Shown instead of the application in a window that it did not open, such as one from the browser's own menu. */
export const NotConnected = () => (
  <main className="grid min-h-dvh place-items-center p-6">
    <div className={surfaceClass('max-w-100 p-8')}>
      <h1 className="text-xl font-semibold">{BOOT_COPY.notConnected}</h1>
      <p className="mt-4">{BOOT_COPY.notConnectedRunning}</p>
      <p className="mt-4">{BOOT_COPY.notConnectedStopped}</p>
      <CodeBlock code="npm start" className="mt-2" />
      <p className="mt-4 text-sm text-muted-foreground">{BOOT_COPY.notConnectedClose}</p>
    </div>
  </main>
)
