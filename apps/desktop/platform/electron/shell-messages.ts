import { contextBridge, ipcRenderer } from 'electron'

// Runs before each bridge script, in the same world.
globalThis.shellMessages = {
  invoke: (channel, ...values) => ipcRenderer.invoke(channel, ...values),
  send: (channel, ...values) => ipcRenderer.send(channel, ...values),
  on(channel, listener) {
    const handler = (_event: unknown, value: unknown) => listener(value)
    ipcRenderer.on(channel, handler)
    return () => ipcRenderer.off(channel, handler)
  },
  expose: (name, methods) => contextBridge.exposeInMainWorld(name, methods),
}
