/**
 * Lets the window detect that this page hangs or has crashed. It uses a message port: `document.open` removes listeners
 * but not ports, and foreign scripts cannot reach this one.
 */
export const answerHost = () => {
  const { port1, port2 } = new MessageChannel()
  const answer = port1.postMessage.bind(port1)
  port1.onmessage = () => answer(null)
  parent.postMessage({ source: 'pelmoria-alive' }, '*', [port2])
}
