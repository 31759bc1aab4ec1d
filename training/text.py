"""The phone's reader of printed text: codes in cells, numbers on rulers, legends and titles."""
import copy

import numpy as np
import torch
from torch import nn
from torch.nn import functional

from cell import layer
from trainer import HALF, Examples, save_onnx

ROWS = 48
LONGEST = 30
STEPS = 80
ANY = 255
# The dictionary beside the model, nothing before it and a space after it.
CHARACTERS = 41


class Context(nn.Module):
    """Lets each step know its neighbours, or a character could be spelled as two; a new one adds nothing."""

    def __init__(self, width):
        super().__init__()
        self.layers = nn.Sequential(nn.Conv2d(width, width, (1, 7), 1, (0, 3), bias=False), nn.BatchNorm2d(width),
                                    nn.ReLU(inplace=True), nn.Conv2d(width, width, (1, 5), 1, (0, 2), bias=False),
                                    nn.BatchNorm2d(width))
        nn.init.zeros_(self.layers[-1].weight)

    def forward(self, x):
        return torch.relu(x + self.layers(x))


class TextNet(nn.Module):
    """Looks at a line in steps of four pixels and says for each which character stands there, if any."""

    def __init__(self):
        super().__init__()
        self.look = nn.Sequential(*layer(3, 16, 2), *layer(16, 32, 2), *layer(32, 48, (2, 1)), *layer(48, 64, (2, 1)))
        self.join = nn.Sequential(nn.Conv2d(64, 128, 3, 1, (0, 1), bias=False), nn.BatchNorm2d(128), nn.ReLU(inplace=True),
                                  nn.Conv2d(128, 96, (1, 3), 1, (0, 1), bias=False), nn.BatchNorm2d(96), nn.ReLU(inplace=True))
        self.context = Context(96)
        self.name = nn.Conv2d(96, CHARACTERS, 1)
        # The engine's readers of text expect probabilities, which training doesn't need.
        self.probability = nn.Identity()

    def forward(self, x):
        return self.probability(self.name(self.context(self.join(self.look(x)))).squeeze(2).transpose(1, 2))


def unpack(records):
    """Crops side by side in one batch are as wide as the widest; beside the others is nothing, as the engine has it."""
    header = 2 + LONGEST + STEPS
    columns = max((len(record) - header) // (3 * ROWS) for record in records)
    columns = -(-columns // 4) * 4
    crops = np.zeros((len(records), 3, ROWS, columns), np.float32)
    for crop, record in zip(crops, records):
        part = record[header:].reshape(3, ROWS, -1)
        crop[..., :part.shape[2]] = part / 127.5 - 1
    heads = torch.from_numpy(np.stack([record[:header] for record in records]).astype(np.int64))
    return torch.from_numpy(crops), heads[:, 2:2 + LONGEST], heads[:, 0], heads[:, 2 + LONGEST:2 + LONGEST + columns // 4]


class Text:
    file = 'ppocrv6_rec_infer.onnx'
    net = TextNet
    exporter = 'texts'
    judged = 6000
    pictures = True
    batch = 96

    def examples(self, seed):
        return Examples(self.exporter, seed, keep=60000, fresh=12)

    def loss(self, net, examples, random):
        # Crops of about one width, so that little of the work goes into what lies beside them.
        drawn = sorted(examples.draw(random, 4 * self.batch), key=len)
        first = int(random.integers(0, 4)) * self.batch
        crops, texts, lengths, steps = unpack(drawn[first:first + self.batch])
        with torch.autocast('cpu', dtype=torch.bfloat16, enabled=HALF):
            scores = net(crops.contiguous(memory_format=torch.channels_last)).float()
        likely = functional.log_softmax(scores, 2)
        # Knowing where characters stand teaches far faster than the text alone, but isn't known in cells.
        known = (steps != ANY).sum().clamp(min=1)
        placed = functional.nll_loss(likely.transpose(1, 2), steps, ignore_index=ANY, reduction='sum') / known
        whole = functional.ctc_loss(likely.transpose(0, 1), texts, torch.full_like(lengths, scores.shape[1]), lengths,
                                    zero_infinity=True)
        return placed + whole

    def figures(self, net, records):
        right = {True: 0, False: 0}
        count = {True: 0, False: 0}
        records = sorted(records, key=len)
        for i in range(0, len(records), 200):
            crops, texts, lengths, steps = unpack(records[i:i + 200])
            for j, found in enumerate(net(crops).argmax(2).tolist()):
                read = [c for k, c in enumerate(found) if c and (k == 0 or found[k - 1] != c)]
                is_cell = bool((steps[j] == ANY).all())
                count[is_cell] += 1
                right[is_cell] += read == texts[j, :lengths[j]].tolist()
        share = lambda kind: round(100 * right[kind] / max(1, count[kind]), 2)
        return {'cells and ruler numbers read right': share(True), 'lines read right': share(False)}

    def save(self, net, path):
        net = copy.deepcopy(net)
        net.probability = nn.Softmax(2)
        save_onnx(net, torch.zeros(2, 3, ROWS, 320), path, input_names=['x'], output_names=['text'],
                  dynamic_axes={'x': {0: 'crops', 3: 'columns'}, 'text': {0: 'crops', 1: 'steps'}})
