// The scripts that `scriptTray` runs. They follow the documentation of macOS and Windows, and were never tried there.
import { macScript, powerShell } from './scripts'
import type { Command } from './system-programs'

/**
 * `Tell` flushes each line, so that `scriptTray` hears of an event at once. Menu entries are
 * reported by position, which must match the order of the `menu` array there. Power modes are
 * printed in lower case: "suspend" and "resume" are understood, and "statuschange" is ignored.
 * `Run` occupies the thread, so a timer checks every 200 ms whether the pending read of stdin has
 * completed, which happens when the input closes. `Exit` then lets `Run` return, and `Dispose`
 * takes the icon away.
 */
const WINDOWS = `
$ErrorActionPreference = 'Stop'
Add-Type -AssemblyName System.Drawing
$settings = $env:PELMORIA_TRAY | ConvertFrom-Json
function Tell($line) { [Console]::Out.WriteLine($line); [Console]::Out.Flush() }

$menu = New-Object System.Windows.Forms.ContextMenuStrip
foreach ($label in $settings.menu) { [void]$menu.Items.Add([string]$label) }
$menu.add_ItemClicked({ Tell ('menu ' + $menu.Items.IndexOf($_.ClickedItem)) })

$png = if ([System.Windows.Forms.SystemInformation]::SmallIconSize.Width -gt 16) { $settings.large } else { $settings.small }
$picture = [System.Drawing.Bitmap]::new([IO.MemoryStream]::new([Convert]::FromBase64String($png)))
$tray = New-Object System.Windows.Forms.NotifyIcon
$tray.Icon = [System.Drawing.Icon]::FromHandle($picture.GetHicon())
$tray.Text = $settings.tip
$tray.ContextMenuStrip = $menu
$tray.add_DoubleClick({ Tell 'activate' })
$tray.Visible = $true

[Microsoft.Win32.SystemEvents]::add_PowerModeChanged({ Tell $_.Mode.ToString().ToLowerInvariant() })

$closed = [Console]::OpenStandardInput().ReadAsync([byte[]]::new(1), 0, 1)
$timer = New-Object System.Windows.Forms.Timer
$timer.Interval = 200
$timer.add_Tick({ if ($closed.IsCompleted) { [System.Windows.Forms.Application]::Exit() } })
$timer.Start()

Tell 'ready'
[System.Windows.Forms.Application]::Run()
$tray.Dispose()
`

/**
 * In this dialect, naming a method without arguments calls it, so `app.run` and
 * `input.readToEndOfFileInBackgroundAndNotify` are calls. `app.run` does not return to the script,
 * so everything is registered and "ready" is sent before it. The observer for the end of the input
 * comes before the read that triggers it; `closed:` then ends the script. Both pictures get the
 * same size in points, so the larger one only adds detail on dense screens. Backslashes are
 * doubled because this is a template literal.
 */
const MAC = `
ObjC.import('Cocoa')
const settings = JSON.parse($.NSProcessInfo.processInfo.environment.objectForKey('PELMORIA_TRAY').js)
const tell = (line) =>
  $.NSFileHandle.fileHandleWithStandardOutput.writeData($(line + '\\n').dataUsingEncoding($.NSUTF8StringEncoding))
const app = $.NSApplication.sharedApplication
app.setActivationPolicy($.NSApplicationActivationPolicyAccessory)

const action = (implementation) => ({ types: ['void', ['id']], implementation })
ObjC.registerSubclass({
  name: 'PelmoriaTray',
  methods: {
    'chosen:': action((item) => tell('menu ' + item.tag)),
    'sleeps:': action(() => tell('suspend')),
    'wakes:': action(() => tell('resume')),
    'ends:': action(() => tell('end')),
    'closed:': action(() => app.terminate(null)),
  },
})
const target = $.PelmoriaTray.alloc.init

const size = $.NSMakeSize(16, 16)
const image = $.NSImage.alloc.initWithSize(size)
for (const png of [settings.small, settings.large]) {
  const picture = $.NSBitmapImageRep.imageRepWithData($.NSData.alloc.initWithBase64EncodedStringOptions(png, 0))
  picture.size = size
  image.addRepresentation(picture)
}
image.template = settings.template

const menu = $.NSMenu.alloc.init
settings.menu.forEach((label, index) => {
  const item = menu.addItemWithTitleActionKeyEquivalent(label, 'chosen:', '')
  item.target = target
  item.tag = index
})
const tray = $.NSStatusBar.systemStatusBar.statusItemWithLength(-1) // as wide as its image
tray.button.image = image
tray.button.toolTip = settings.tip
tray.menu = menu

const workspace = $.NSWorkspace.sharedWorkspace.notificationCenter
workspace.addObserverSelectorNameObject(target, 'sleeps:', $.NSWorkspaceWillSleepNotification, $())
workspace.addObserverSelectorNameObject(target, 'wakes:', $.NSWorkspaceDidWakeNotification, $())
// Report a shutdown to the application. Otherwise its windows would refuse to close and so prevent the shutdown.
workspace.addObserverSelectorNameObject(target, 'ends:', $.NSWorkspaceWillPowerOffNotification, $())

const input = $.NSFileHandle.fileHandleWithStandardInput
$.NSNotificationCenter.defaultCenter.addObserverSelectorNameObject(
  target, 'closed:', $.NSFileHandleReadToEndOfFileCompletionNotification, input)
input.readToEndOfFileInBackgroundAndNotify

tell('ready')
app.run
`

/**
 * Every system except win32 gets the macOS script, so callers must choose the tray by system
 * first. That script is the last element of its command, which the test relies on.
 */
export const trayScript = (system: NodeJS.Platform): Command =>
  system === 'win32' ? powerShell(WINDOWS) : macScript(MAC)
