import { surfaceClass } from '../kit'
import { UI } from '../texts'

/** Stands in for the application in a window that it did not open, such as one from the browser's own menu. */
export const NotConnected = () => (
  <main className="grid min-h-dvh place-items-center p-6">
    <div className={surfaceClass('max-w-100 p-8')}>
      <h1 className="text-xl font-semibold">{UI.notConnected}</h1>
      <p className="mt-4">{UI.notConnectedRunning}</p>
      <p className="mt-4">{UI.notConnectedStopped}</p>
      <code className="mt-2 block rounded-lg bg-muted px-3 py-2 text-sm select-all">npm start</code>
      <p className="mt-4 text-sm text-muted-foreground">{UI.notConnectedClose}</p>
    </div>
  </main>
)
