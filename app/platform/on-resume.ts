import type { Device } from './platform.ts';

/** Calls `act` whenever the application comes back to the front. Gives the way to stop. */
export function onResume(
  device: Pick<Device, 'state' | 'addListener' | 'removeListener'>,
  act: () => void,
): () => void {
  let { state } = device;
  const follow = () => {
    if (device.state === state) return;
    state = device.state;
    if (state === 'resumed') act();
  };
  device.addListener(follow);
  return () => device.removeListener(follow);
}
