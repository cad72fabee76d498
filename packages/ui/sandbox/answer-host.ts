/**
 * Lets the window find out when this page hangs or has crashed. A port outlives `document.open`, which removes listeners,
 * and the foreign script cannot reach it.
 */
export const answerHost = () => {
  const { port1, port2 } = new MessageChannel()
  const answer = port1.postMessage.bind(port1)
  port1.onmessage = () => answer(null)
  parent.postMessage({ source: 'pelmoria-alive' }, '*', [port2])
}
