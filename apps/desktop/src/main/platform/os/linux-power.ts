/**
 * Reports when the machine goes to sleep and when it wakes, from the system's login service. Rejects if there is none.
 */
export async function watchLinuxSleep(
  env: NodeJS.ProcessEnv,
  changed: (asleep: boolean) => void,
): Promise<void> {
  const { default: dbus } = await import('dbus-native')
  const busAddress = env.DBUS_SYSTEM_BUS_ADDRESS ?? 'unix:path=/var/run/dbus/system_bus_socket'
  const bus = dbus.sessionBus({ plainValues: true, busAddress }) // `systemBus` takes no options
  bus.connection.on('error', () => {}) // `watch` rejects with the error
  bus.connection.on('message', ({ member, body, destination }) => {
    // The bus does not filter signals that are addressed to us, so anybody could have sent one.
    if (member === 'PrepareForSleep' && !destination) changed(body?.[0] === true)
  })
  await bus.watch("type='signal',sender='org.freedesktop.login1',member='PrepareForSleep'")
}
