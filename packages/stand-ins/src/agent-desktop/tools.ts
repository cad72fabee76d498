/**
 * Expands a compact table of commands into the list of tools that a client reads, each with a JSON
 * schema for its input. The field texts are split at spaces, and `property` turns each part into a
 * name and a type. No schema marks a field as required.
 */
const TYPES: Record<string, object> = {
  '': { type: 'string' },
  '#': { type: 'integer' },
  '?': { type: 'boolean' },
  '*': { type: 'array', items: { type: 'string' } },
}

/** The fields of each command. A suffix marks the type: number (#), boolean (?), list of texts (*), otherwise text. */
const FIELDS = {
  list_apps: '',
  list_windows: '',
  snapshot: 'app window_id root include_bounds? max_depth# timeout_ms#',
  find: 'app window_id name states* first?',
  get: 'ref_id',
  screenshot: 'app window_id screen# output_path',
  click: 'ref_id',
  type: 'ref_id text',
  set_value: 'ref_id value',
  press: 'combo app window_id',
  key_down: 'combo app window_id',
  key_up: 'combo app window_id',
  launch: 'app args* env* cwd',
  close_app: 'app force?',
  focus_window: 'app window_id title',
  move_window: 'window_id x# y#',
  resize_window: 'window_id width# height#',
  mouse_click: 'xy button',
  mouse_wheel: 'x# y# dy#',
  clipboard_get: 'out',
  clipboard_set: 'text',
  batch: 'commands_json',
}

/**
 * Cuts at most one character that is not a letter, digit or underscore. `max_depth#` gives the
 * name `max_depth`, and the remaining `#` selects the integer type.
 */
const property = (field: string) => {
  const name = field.replace(/\W$/, '')
  return [name, TYPES[field.slice(name.length)]]
}

export const TOOLS = Object.entries(FIELDS).map(([command, fields]) => ({
  name: `desktop_${command}`,
  description: `Scripted desktop: ${command.replaceAll('_', ' ')}.`,
  inputSchema: {
    type: 'object',
    properties: Object.fromEntries(fields.split(' ').filter(Boolean).map(property)),
  },
}))
