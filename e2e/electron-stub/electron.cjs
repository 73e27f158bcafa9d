// Stands in for Electron up to the moment at which the host waits for `ready`, and prints the calls made until then.
/** @type {unknown[][]} */
const calls = []

/** An object whose every method records its call. */
const recorder = (/** @type {string} */ name, /** @type {Record<string, unknown>} */ results = {}, values = {}) =>
  new Proxy(values, {
    get: (target, key) =>
      Reflect.get(target, key) ??
      ((/** @type {unknown[]} */ ...args) => {
        calls.push([`${name}.${String(key)}`, ...args])
        return results[String(key)]
      }),
  })

exports.app = recorder(
  'app',
  { getVersion: '1.0.0', getPath: '/data', requestSingleInstanceLock: true, whenReady: new Promise(() => {}) },
  {
    get name() {
      return calls.findLast(([method]) => method === 'app.setName')?.[1] ?? 'Electron'
    },
    isPackaged: process.env['IS_PACKAGED'] === 'true',
    commandLine: recorder('commandLine'),
  },
)
exports.protocol = recorder('protocol')
exports.powerMonitor = recorder('powerMonitor')
exports.autoUpdater = recorder('autoUpdater')
exports.ipcMain = recorder('ipcMain')
exports.systemPreferences = recorder('systemPreferences')
// Imported, and not used before `ready`.
exports.BrowserWindow = exports.Menu = exports.Tray = exports.dialog = exports.nativeImage = exports.nativeTheme = {}
exports.net = exports.safeStorage = exports.screen = exports.session = exports.shell = {}

Object.defineProperty(process.versions, 'electron', { value: '45.0.0' })
Object.assign(process, { getSystemVersion: () => '13.0', resourcesPath: __dirname })
process.once('beforeExit', () => console.log(JSON.stringify(calls)))
