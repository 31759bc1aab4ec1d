"""The model that reads a legend's lines of print: codes, quantities, or both."""
import numpy as np
import torch
from torch import nn
from torch.nn import functional

from cell import Refine, layer
from trainer import HALF, Examples, save_onnx

HEIGHT, WIDTH = 32, 160
LONGEST = 15
STEPS = WIDTH // 2
ANY = 255
CHARACTERS = 32


class LineNet(nn.Module):
    """Looks at a line in steps of two pixels and says for each which character stands there, if any."""

    def __init__(self):
        super().__init__()
        self.look = nn.Sequential(*layer(1, 16, 2), *layer(16, 32, (2, 1)), *layer(32, 48), *layer(48, 64, (2, 1)), Refine(64))
        self.join = nn.Sequential(nn.Conv2d(64, 128, (4, 3), 1, (0, 1), bias=False), nn.BatchNorm2d(128), nn.ReLU(inplace=True),
                                  nn.Conv2d(128, 128, (1, 5), 1, (0, 2), bias=False), nn.BatchNorm2d(128), nn.ReLU(inplace=True))
        self.name = nn.Conv2d(128, CHARACTERS, 1)

    def forward(self, img):
        return self.name(self.join(self.look(img))).squeeze(2).transpose(1, 2)


def unpack(records):
    lengths = torch.from_numpy(records[:, 0].astype(np.int64))
    texts = torch.from_numpy(records[:, 1:1 + LONGEST].astype(np.int64))
    steps = torch.from_numpy(records[:, 1 + LONGEST:1 + LONGEST + STEPS].astype(np.int64))
    lines = torch.from_numpy(records[:, 1 + LONGEST + STEPS:].reshape(-1, 1, HEIGHT, WIDTH)).float().div_(255)
    return lines, texts, lengths, steps


class Line:
    file = 'legend_line_v1.onnx'
    net = LineNet
    exporter = 'lines'
    judged = 9000
    pictures = True
    batch = 64

    def examples(self, seed):
        return Examples(self.exporter, seed, keep=60000, fresh=5)

    def loss(self, net, examples, random):
        lines, texts, lengths, steps = unpack(np.stack(examples.draw(random, self.batch)))
        with torch.autocast('cpu', dtype=torch.bfloat16, enabled=HALF):
            scores = net(lines.contiguous(memory_format=torch.channels_last)).float()
        # Knowing where each character stands teaches far faster than the text alone, which settles what lies between.
        placed = functional.cross_entropy(scores.transpose(1, 2), steps, ignore_index=ANY)
        likely = functional.log_softmax(scores, 2).transpose(0, 1)
        whole = functional.ctc_loss(likely, texts, torch.full_like(lengths, STEPS), lengths, zero_infinity=True)
        return placed + whole

    def figures(self, net, records):
        lines, texts, lengths, _ = unpack(np.stack(records))
        right = sure = sure_right = 0
        for i in range(0, len(lines), 500):
            probability, found = net(lines[i:i + 500]).softmax(2).max(2)
            for j, steps in enumerate(found.tolist()):
                read = [c for k, c in enumerate(steps) if c and (k == 0 or steps[k - 1] != c)]
                hit = read == texts[i + j, :lengths[i + j]].tolist()
                is_sure = probability[j].min() > 0.9
                right, sure, sure_right = right + hit, sure + int(is_sure), sure_right + int(is_sure and hit)
        share = lambda part, whole: round(100 * float(part) / max(1, float(whole)), 2)
        return {'lines read right': share(right, len(lines)), 'lines read surely': share(sure, len(lines)),
                'sure lines read right': share(sure_right, sure)}

    def save(self, net, path):
        save_onnx(net, torch.zeros(2, 1, HEIGHT, WIDTH), path, input_names=['img'], output_names=['text'],
                  dynamic_axes={'img': {0: 'lines'}, 'text': {0: 'lines'}})
