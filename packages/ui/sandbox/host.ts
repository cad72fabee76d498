/**
 * The application's window around this frame. Stored before foreign scripts run, which may declare their own `parent`.
 */
export const host = parent

/** The window takes some 50 ms to parse a message with this many values, however they are nested. */
const MAX_VALUES = 50_000
const MAX_TEXT_LENGTH = 5_000_000

// Stored first, since foreign scripts can replace any global.
const { stringify } = JSON
const { port1, port2 } = new MessageChannel()
const send = port1.postMessage.bind(port1)

/**
 * Sends a message to the window through the only port that it reads. Foreign scripts cannot reach this port, and
 * `document.open` does not close it. The message goes as text: the browser would unpack an object as a whole, and
 * foreign scripts can put millions of objects into one.
 */
export const postToHost = (message: object) => {
  let values = 0
  // A `toJSON` that foreign scripts give to all objects must not replace the message itself.
  const text = stringify({ ...message, toJSON: undefined }, (_, value) => {
    if (++values > MAX_VALUES) throw new RangeError('The message has too many values.')
    return value
  })
  if (text.length > MAX_TEXT_LENGTH) throw new RangeError('The message is too long.')
  send(text)
}

// Answer each ping of the window, which checks whether this page still responds.
port1.onmessage = () => send('null')
host.postMessage(null, '*', [port2])
