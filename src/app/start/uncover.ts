/**
 * Removes the placeholder that imitates the shop while it loads, or a part of it. Call this once there is something to
 * see.
 */
export const removePlaceholder = (part = ''): void => document.querySelector(`#placeholder ${part}`)?.remove();
