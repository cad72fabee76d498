/** Hears from the login service when the machine goes to sleep and when it wakes. Fails where there is none. */
export async function watchLinuxSleep(
  env: NodeJS.ProcessEnv,
  changed: (asleep: boolean) => void,
): Promise<void> {
  const { default: dbus } = await import('dbus-native')
  const busAddress = env.DBUS_SYSTEM_BUS_ADDRESS ?? 'unix:path=/var/run/dbus/system_bus_socket'
  const bus = dbus.sessionBus({ plainValues: true, busAddress })
  bus.connection.on('error', () => {}) // `watch` fails with it
  bus.connection.on('message', ({ member, body, destination }) => {
    // A signal that is addressed to us passes no filter, so that anybody could have sent it.
    if (member === 'PrepareForSleep' && !destination) changed(body?.[0] === true)
  })
  await bus.watch("type='signal',sender='org.freedesktop.login1',member='PrepareForSleep'")
}
