export function bundle(): void;
