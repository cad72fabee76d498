/**
 * Each side proves its identity by signing its label and the other side's challenge. The labels have the same length,
 * so that one side's proof can never pass for the other's.
 */
export const PROOF_LABELS = { app: 'pelmoria-popup-server:', helper: 'pelmoria-popup-helper:' }

/**
 * The program that the daemon runs with a request's kind and arguments. It prints the person's answer. It is passed as
 * text, so it must use only its argument and Node's globals.
 */
function helper(labels: typeof PROOF_LABELS): void {
  const { createHmac, randomBytes, timingSafeEqual } = process.getBuiltinModule('node:crypto')
  const { connect } = process.getBuiltinModule('node:net')
  const { PELMORIA_APP_POPUP_SOCKET: socketPath, PELMORIA_APP_POPUP_SECRET: key } = process.env
  if (!socketPath || !key) process.exit(1)

  const [kind, ...args] = process.argv.slice(1)
  const prove = (text: string) => createHmac('sha256', key).update(text).digest('hex')
  const challenge = randomBytes(16).toString('hex')
  const socket = connect(socketPath).setEncoding('utf8')
  let proved = false
  let received = ''

  socket.write(`${JSON.stringify({ challenge })}\n`)
  socket.on('data', (text: string) => {
    received += text
    const end = received.indexOf('\n')
    if (proved || end < 0) return
    try {
      const app = JSON.parse(received.slice(0, end))
      proved = timingSafeEqual(Buffer.from(app.proof), Buffer.from(prove(labels.app + challenge)))
      if (proved)
        socket.write(`${JSON.stringify({ kind, args, proof: prove(labels.helper + app.challenge) })}\n`)
    } catch {
      // Not JSON, or a proof of the wrong length: this is not our application.
    }
    if (!proved) process.exit(1)
    received = received.slice(end + 1)
  })
  socket.on('error', () => process.exit(1))
  socket.on('end', () => (proved ? process.stdout.write(received) : process.exit(1)))
}

export const HELPER = `(${helper})(${JSON.stringify(PROOF_LABELS)})`
