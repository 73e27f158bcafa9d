import { contextBridge, ipcRenderer } from 'electron'

// Runs before each bridge script, in the same world.
globalThis.shellMessages = {
  invoke: (channel, ...values) => ipcRenderer.invoke(channel, ...values),
  send: (channel, ...values) => ipcRenderer.send(channel, ...values),
  on(channel, listener) {
    const hear = (_event: unknown, value: unknown) => listener(value)
    ipcRenderer.on(channel, hear)
    return () => ipcRenderer.off(channel, hear)
  },
  expose: (name, methods) => contextBridge.exposeInMainWorld(name, methods),
}
