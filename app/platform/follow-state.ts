import type { ApplicationState, Device } from './platform.ts';

type Followed = Pick<Device, 'state' | 'addListener' | 'removeListener'>;

/** Calls `act` whenever the application comes back to the front. Returns the function that stops it. */
export function onResume(device: Followed, act: () => void): () => void {
  return follow(device, (state) => {
    if (state === 'resumed') act();
  });
}

/** Calls `act` with each step away from the application: nobody knows whether the shopper comes back. Returns the function that stops it. */
export function onLeave(device: Followed, act: () => void): () => void {
  return follow(device, (state) => {
    if (state !== 'resumed') act();
  });
}

function follow(device: Followed, hear: (state: ApplicationState) => void): () => void {
  let { state } = device;
  const listen = () => {
    if (device.state === state) return;
    state = device.state;
    hear(state);
  };
  device.addListener(listen);
  return () => device.removeListener(listen);
}
