/** The window. Stored before foreign scripts run, which may declare their own `parent`. */
export const host = parent

const { port1, port2 } = new MessageChannel()

/**
 * Sends a message to the window, or null as a sign of life. Foreign scripts cannot reach this port, and the window reads
 * nothing that they send by themselves. `document.open` removes listeners but not ports.
 */
export const postToHost: (message: object | null) => void = port1.postMessage.bind(port1)

port1.onmessage = () => postToHost(null)
host.postMessage(null, '*', [port2])
