export function buildShop(): void;
export function filesOfFirstLoad(): string[];
